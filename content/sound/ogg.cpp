#include <algorithm>
#include <stdexcept>

#include <vorbis/vorbisenc.h>

#include "wave.h"

namespace sound {
namespace {

constexpr float QUALITY = 0.3f;
constexpr int SERIAL = 1;  // fixed, so that the same sound always gives the same file

// The encoder's four states live and die together.
struct Encoder {
    vorbis_info info;
    vorbis_comment comment;
    vorbis_dsp_state state;
    vorbis_block block;
    ogg_stream_state stream;

    Encoder() {
        vorbis_info_init(&info);
        if (vorbis_encode_init_vbr(&info, 2, RATE, QUALITY) != 0) throw std::runtime_error("no sound encoder");
        vorbis_comment_init(&comment);
        vorbis_analysis_init(&state, &info);
        vorbis_block_init(&state, &block);
        ogg_stream_init(&stream, SERIAL);
    }
    ~Encoder() {
        ogg_stream_clear(&stream);
        vorbis_block_clear(&block);
        vorbis_dsp_clear(&state);
        vorbis_comment_clear(&comment);
        vorbis_info_clear(&info);
    }
    Encoder(const Encoder&) = delete;
    Encoder& operator=(const Encoder&) = delete;
};

void write_page(std::string& out, const ogg_page& page) {
    out.append(reinterpret_cast<const char*>(page.header), static_cast<std::size_t>(page.header_len));
    out.append(reinterpret_cast<const char*>(page.body), static_cast<std::size_t>(page.body_len));
}

void write_ready_blocks(std::string& out, Encoder& encoder) {
    ogg_packet packet;
    ogg_page page;
    while (vorbis_analysis_blockout(&encoder.state, &encoder.block) == 1) {
        vorbis_analysis(&encoder.block, nullptr);
        vorbis_bitrate_addblock(&encoder.block);
        while (vorbis_bitrate_flushpacket(&encoder.state, &packet)) {
            ogg_stream_packetin(&encoder.stream, &packet);
            while (ogg_stream_pageout(&encoder.stream, &page)) write_page(out, page);
        }
    }
}

}  // namespace

std::string ogg(const Wave& wave) {
    std::string out;
    Encoder encoder;

    ogg_packet first, comments, books;
    ogg_page page;
    vorbis_analysis_headerout(&encoder.state, &encoder.comment, &first, &comments, &books);
    for (ogg_packet* packet : {&first, &comments, &books}) ogg_stream_packetin(&encoder.stream, packet);
    while (ogg_stream_flush(&encoder.stream, &page)) write_page(out, page);

    constexpr std::size_t PORTION = 4096;
    for (std::size_t at = 0; at < wave.size(); at += PORTION) {
        const std::size_t count = std::min(PORTION, wave.size() - at);
        float** room = vorbis_analysis_buffer(&encoder.state, static_cast<int>(count));
        std::copy_n(wave.left.begin() + static_cast<std::ptrdiff_t>(at), count, room[0]);
        std::copy_n(wave.right.begin() + static_cast<std::ptrdiff_t>(at), count, room[1]);
        vorbis_analysis_wrote(&encoder.state, static_cast<int>(count));
        write_ready_blocks(out, encoder);
    }
    vorbis_analysis_wrote(&encoder.state, 0);
    write_ready_blocks(out, encoder);
    while (ogg_stream_flush(&encoder.stream, &page)) write_page(out, page);
    return out;
}

}  // namespace sound
