#include "server/handlers/registration.h"

#include <algorithm>

#include "base/log.h"
#include "base/text.h"
#include "characters/class_choice.h"
#include "model/job_class.h"
#include "server/handlers/login_form.h"
#include "server/store/starter_outfit.h"

namespace qm {
namespace {

constexpr const char* NAME_TAKEN = "Username already exists";
constexpr Rgb USUAL_HAIR_COLOR{72, 52, 40};

// Names that would speak with the game's own voice.
bool is_reserved_name(std::string_view name) {
    for (const char* reserved : {"server", "system", "announce", "announcement", "you"}) {
        if (equal_ignoring_case(name, reserved)) return true;
    }
    return false;
}

bool is_offered_class(std::string_view jobclass) {
    return std::find(OFFERED_CLASSES.begin(), OFFERED_CLASSES.end(), jobclass) != OFFERED_CLASSES.end();
}

struct Registration {
    std::string name, password, jobclass, hair_style;
    std::optional<Rgb> hair_color;
};

// Reads the packet; returns why it is refused, or nothing.
std::string read_registration(const Visit& visit, Registration& wish) {
    const GameServer& server = visit.server;
    const json::object& packet = visit.packet;
    wish.name = user_name(packet);
    wish.password = credential(packet, "password");
    wish.jobclass = canon_jobclass_name(credential(packet, "jobclass"));
    const std::string hair = credential(packet, "hair_style");

    if (wish.name.empty() || wish.password.empty()) return "Username and password are required.";
    if (!valid_username(wish.name)) return USERNAME_RULE;
    if (!valid_password(wish.password)) return "Password must be at least 4 characters.";
    if (!wish.jobclass.empty() && !is_offered_class(wish.jobclass)) return "Invalid class selection.";
    const auto style = hair.empty() ? server.hair.default_style() : server.hair.find(hair);
    if (!style) return "Invalid hairstyle selection.";
    wish.hair_style = *style;
    const json::value* color = find(packet, "hair_color");
    wish.hair_color = color ? as_rgb(*color) : USUAL_HAIR_COLOR;
    if (!wish.hair_color) return "Invalid hair color selection.";
    if (is_reserved_name(wish.name) || server.accounts.taken(wish.name) || server.players.find(wish.name)) {
        return NAME_TAKEN;
    }
    // Whoever registers a listed name is staff, so only the host can.
    if (server.staff.is_staff(wish.name) && !is_this_machine(visit.session.ip)) return "This name is reserved.";
    return {};
}

PlayerRecord new_character(GameServer& server, const Registration& wish, Moment now) {
    json::object fields{{"hair_style", wish.hair_style},
                        {"hair_color", to_json(wish.hair_color)},
                        {"vanity_body", starter_shirt()},
                        {"vanity_legs", starter_trousers()}};
    if (!wish.jobclass.empty()) fields["jobclass"] = wish.jobclass;
    return complete_record(wish.name, std::move(fields), server.rules, now);
}

// First the account, then its character: should the program end between the two, the name is not lost, since the
// account's owner can log in and gets a new character.
void create_account(GameServer& server, SessionId id, const Registration& wish, PasswordHash entry, Moment now) {
    const auto finish = [&server, id, wish](bool on_disk, const std::string& player) {
        server.accounts.release(wish.name);
        Session* session = server.sessions.find(id);
        if (on_disk) {
            const auto as_class = [&](fmt::format_string<const std::string&> words) {
                return wish.jobclass.empty() ? "" : fmt::format(words, wish.jobclass);
            };
            log_line("[REGISTER] {} registered{} (login required).", wish.name, as_class(" as {}"));
            server.tell_community(BotPath::playertransition,
                                  fmt::format("🟢 **{}** has registered{}.", wish.name, as_class(" as **{}**")));
        }
        if (!session) return;
        if (on_disk) {
            answer(server, *session, "register_result", true, {{"player", parse_json(player)}});
        } else {
            answer(server, *session, "register_result", false,
                   {{"reason", "The server cannot save characters right now. Please try again later."}});
        }
        server.release(*session);
    };
    const auto refuse = [&server, name = wish.name, finish] {
        server.accounts.remove(name); // so that he can try again
        finish(false, "");
    };
    server.accounts.put(wish.name, std::move(entry), [&server, wish, now, finish, refuse](bool on_disk) {
        if (!on_disk) return refuse();
        PlayerRecord record = new_character(server, wish, now);
        const auto saved = [&server, name = wish.name, finish, refuse, text = record.to_text()](bool is_saved) {
            if (is_saved) return finish(true, text);
            server.store.give_up(name);
            refuse();
        };
        server.store.save(record, now.tick, saved);
    });
}

void refuse_registration(GameServer& server, Session& session, std::string_view name, std::string_view reason) {
    if (session.is_noted) log_line("[REGISTER][REJECT] {} '{}': {}", session.peer, escape_control(name), reason);
    answer(server, session, "register_result", false, {{"reason", reason}});
}

// Somebody may have been quicker. And a character without an account is somebody's all the same.
void register_unless_taken(GameServer& server, SessionId id, const Registration& wish, PasswordHash entry, Moment now) {
    const auto refuse = [&server, id, name = wish.name] {
        Session* session = server.sessions.find(id);
        if (!session) return;
        refuse_registration(server, *session, name, NAME_TAKEN);
        server.release(*session);
    };
    if (server.accounts.taken(wish.name)) return refuse();
    server.accounts.reserve(wish.name);
    server.store.has(wish.name, [&server, id, wish, entry, now, refuse](bool stored) {
        if (!stored) return create_account(server, id, wish, entry, now);
        server.accounts.release(wish.name);
        refuse();
    });
}

} // namespace

void handle_register(const Visit& visit) {
    GameServer& server = visit.server;
    server.look_for_hair(visit.now.tick);
    Registration wish;
    if (const std::string reason = read_registration(visit, wish); !reason.empty()) {
        return refuse_registration(server, visit.session, wish.name, reason);
    }
    const auto wait = server.budgets.registrations.spend(wish.name, visit.session.ip, visit.now.tick);
    if (wait > 0ms) {
        return refuse_registration(server, visit.session, wish.name,
                                   "Too many new characters come from your network. " + try_later(wait));
    }
    visit.session.on_hold = true;
    const std::string password = std::exchange(wish.password, {});
    server.passwords.add(
        visit.session, 0, visit.now.tick,
        [password, rounds = server.settings.password_rounds] { return hash_password(password, rounds); },
        [&server, id = visit.session.id, wish, now = visit.now](PasswordHash entry) {
            register_unless_taken(server, id, wish, std::move(entry), now);
        });
}

} // namespace qm
