// The whole of fmt and of Boost's JSON, as a part of each program. Every release of Debian has other files of theirs,
// and the game that friends get runs on newer releases, too.
#include <fmt/format-inl.h>

#include <boost/json/src.hpp>

// Templates that fmt's headers only declare.
FMT_BEGIN_NAMESPACE
namespace detail {
template void vformat_to(buffer<char>&, string_view, basic_format_args<format_context>, locale_ref);
template auto thousands_sep_impl(locale_ref) -> thousands_sep_result<char>;
template auto decimal_point_impl(locale_ref) -> char;
template auto dragonbox::to_decimal(float) noexcept -> dragonbox::decimal_fp<float>;
template auto dragonbox::to_decimal(double) noexcept -> dragonbox::decimal_fp<double>;
template auto locale_ref::get() const -> std::locale;
} // namespace detail
FMT_END_NAMESPACE
