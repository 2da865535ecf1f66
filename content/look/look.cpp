#include "look/look.h"

#include <algorithm>
#include <stdexcept>
#include <vector>

#include "base/json.h"
#include "look/map_picture.h"

namespace look {
namespace {

using paint::Canvas;
using paint::Colour;

class Sheets {
public:
    Sheets(const output::Files& data, const output::Place& sheets) : data_(data), sheets_(sheets), tilesets_(data) {}

    void write_all() {
        for (const char* name :
             {"tileset.png", "tileset_winter.png", "wild.png", "wild_winter.png", "interior.png", "cave.png"})
            write("tileset " + std::string(name), on(paint::GREY[0], picture("tiles/" + std::string(name)).scaled(2)));
        write("people.png", grid(all("npcs/"), 6, paint::GRASS[2]));
        write("heroes.png", grid(heroes(), 8, paint::GRASS[2]));
        write("familiars.png", grid(all("tiles/familiars/"), 10, paint::GRASS[2]).scaled(2));
        write("monsters.png", monsters());
        write("icons.png", grid(icons(), 20, paint::NIGHT[1]).scaled(2));
        write("effects.png", effects());
        write_battles();
        write_maps();
    }

private:
    Canvas picture(std::string_view name) const {
        const std::string* file = data_.find(name);
        if (!file) throw std::runtime_error("there is no " + std::string(name));
        return paint::read_png(*file);
    }
    std::vector<std::string> names(std::string_view start) const {
        std::vector<std::string> found;
        for (const auto& [name, bytes] : data_.all())
            if (name.starts_with(start) && name.ends_with(".png")) found.push_back(name);
        return found;
    }
    std::vector<Canvas> all(std::string_view folder) const {
        std::vector<Canvas> found;
        for (const std::string& name : names(folder)) found.push_back(picture(name));
        return found;
    }
    void write(std::string_view name, const Canvas& sheet) const { paint::write_png(sheets_ / name, sheet); }

    static Canvas on(Colour ground, const Canvas& picture) {
        Canvas sheet(picture.width(), picture.height(), ground);
        sheet.draw(picture, 0, 0);
        return sheet;
    }

    static Canvas grid(const std::vector<Canvas>& pictures, int columns, Colour ground) {
        int wide = 0, high = 0;
        for (const Canvas& one : pictures)
            wide = std::max(wide, one.width() + 4), high = std::max(high, one.height() + 4);
        const int count = static_cast<int>(pictures.size());
        Canvas sheet(columns * wide, (count + columns - 1) / columns * high, ground);
        for (int i = 0; i < count; ++i)
            sheet.draw(pictures[static_cast<std::size_t>(i)], i % columns * wide + 2, i / columns * high + 2);
        return sheet;
    }

    static Canvas tinted(Canvas picture, Colour tint) {
        for (int y = 0; y < picture.height(); ++y)
            for (int x = 0; x < picture.width(); ++x) {
                const Colour c = picture.get(x, y);
                const auto times = [](int a, int b) { return static_cast<std::uint8_t>(a * b / 255); };
                picture.set(x, y, {times(c.r, tint.r), times(c.g, tint.g), times(c.b, tint.b), c.a});
            }
        return picture;
    }

    // A player in the given layers, from below the folder of the paper doll.
    Canvas dressed(const std::string& hair, const std::vector<std::string>& clothes) const {
        constexpr Colour BROWN{72, 42, 24, 255};
        Canvas sheet = picture("tiles/player/base.png");
        for (const std::string& layer : clothes) sheet.draw(picture("tiles/player/" + layer + ".png"), 0, 0);
        if (!hair.empty()) sheet.draw(tinted(picture(hair), BROWN), 0, 0);
        return sheet;
    }

    std::vector<Canvas> heroes() const {
        const std::string legs = "acessories/legs_gray_pants", shirt = "acessories/torso_gray_shirt";
        std::vector<Canvas> found;
        for (const std::string& hair : names("tiles/player/hair/")) found.push_back(dressed(hair, {legs, shirt}));
        found.push_back(dressed("", {"accessories/legs/legwear_archer_pants", "accessories/body/torso_archer_poncho",
                                     "accessories/cape/bow_quiver", "hair_under_hats/Female_Hair3",
                                     "accessories/head/hg_archer_hat",
                                     "accessories/weapon/rhand_archer_bow"}));
        found.push_back(dressed("", {legs, shirt, "hair/4-Curly-Hair", "accessories/head/party_hat"}));
        for (const std::string& name : names("tiles/player/"))
            if (name.find('/', 13) == name.npos && !name.ends_with("base_gray.png") && name.find("aura") == name.npos)
                found.push_back(picture(name));
        return found;
    }

    // The sheet, the battle's picture and the black shape that stands in the codex until the monster is beaten.
    Canvas monsters() const {
        std::vector<Canvas> rows;
        for (const std::string& name : names("monsters/")) {
            const Canvas sheet = picture(name), side = sheet.part(0, 128, 64, 64).scaled(2);
            Canvas shape = side;
            for (int y = 0; y < shape.height(); ++y)
                for (int x = 0; x < shape.width(); ++x)
                    if (shape.get(x, y).a) shape.set(x, y, paint::INK);
            Canvas row(256 + 128, 256);
            row.draw(sheet, 0, 0), row.draw(side, 256, 0), row.draw(shape, 256, 128);
            rows.push_back(row);
        }
        return grid(rows, 5, paint::PINE[3]);
    }

    std::vector<Canvas> icons() const {
        std::vector<Canvas> found;
        for (const std::string& name : names("tiles/menu/"))
            if (Canvas icon = picture(name); icon.width() <= 32) found.push_back(std::move(icon));
        return found;
    }

    // Each effect's strongest frames: the first four.
    Canvas effects() const {
        std::vector<Canvas> found;
        for (const std::string& name : names("effects/")) {
            const Canvas sheet = picture(name);
            const int side = sheet.height();
            Canvas small(4 * side / 2, side / 2);
            for (int y = 0; y < small.height(); ++y)
                for (int x = 0; x < small.width(); ++x) small.set(x, y, sheet.get(2 * x, 2 * y));
            found.push_back(small);
        }
        return grid(found, 8, paint::PINE[2]);
    }

    // A fight as the screen shows it, with the monsters that live there.
    void write_battles() const {
        for (const std::string& name : names("scene/")) {
            const Canvas scene = picture(name);
            Canvas screen(1280, 768);
            for (int y = 0; y < 768; ++y)
                for (int x = 0; x < 1280; ++x)
                    screen.set(x, y, scene.get((x + 77) * scene.width() / 1434, (y + 49) * scene.height() / 792));
            const auto stand = [&](const Canvas& who, int x, int feet) {
                screen.draw(who, x - who.width() / 2, feet - who.height());
            };
            stand(picture("monsters/wolf.png").part(0, 256, 64, 64).scaled(4), 400, 450);
            stand(picture("monsters/imp.png").part(0, 128, 64, 64).scaled(2), 540, 500);
            int x = 830, feet = 425;
            for (const char* hero : {"warrior_new", "mage_new", "cleric_new"}) {
                stand(picture("tiles/player/" + std::string(hero) + ".png").part(192, 256, 64, 64).scaled(2), x, feet);
                x += 50, feet += 22;
            }
            write("battle " + name.substr(6), screen);
        }
    }

    void write_maps() {
        const auto has = [&](std::string_view list, std::string_view map) {
            const qm::json::value maps = qm::parse_json(*data_.find(list));
            for (const qm::json::value& entry : maps.as_array())
                if (std::string_view(entry.as_string()) == map) return true;
            return false;
        };
        const qm::json::value npcs = qm::parse_json(*data_.find("npcs.json"));
        for (const auto& [name, text] : data_.all()) {
            if (!name.starts_with("maps/")) continue;
            const std::string id = name.substr(5, name.size() - 10), plain = id.substr(0, id.find("_winter"));
            std::vector<Person> people;
            for (const qm::json::value& npc : npcs.as_array()) {
                const qm::json::object& who = npc.as_object();
                if (std::string_view(who.at("map_name").as_string()) != plain || !who.at("stationary").as_bool())
                    continue;
                const Canvas sheet = picture(qm::text_or(who, "sprite", ""));
                Canvas half(32, 32);
                for (int y = 0; y < 32; ++y)
                    for (int x = 0; x < 32; ++x) half.set(x, y, sheet.get(2 * x, 2 * y));
                people.push_back(
                    {half, static_cast<int>(qm::int_or(who, "x", 0)), static_cast<int>(qm::int_or(who, "y", 0))});
            }
            const qm::MapDocument map(text);
            write("map " + id + " by day.png", map_picture(map, tilesets_, people, Sky::DAY));
            if (has("night_excluded_maps.json", plain)) continue;
            const Sky sky = has("always_dark_maps.json", plain) ? Sky::CAVE : Sky::NIGHT;
            write("map " + id + " by night.png", map_picture(map, tilesets_, people, sky));
        }
    }

    const output::Files& data_;
    const output::Place& sheets_;
    Tilesets tilesets_;
};

} // namespace

void write_contact_sheets(const output::Files& data, const output::Place& sheets) { Sheets(data, sheets).write_all(); }

} // namespace look
