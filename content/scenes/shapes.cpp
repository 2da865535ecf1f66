#include "shapes.h"

#include <stdexcept>
#include <string>

namespace scenes {

const paint::Shape& shape(std::string_view name) {
    for (const auto& shapes : {held_shapes(), worn_shapes(), goods_shapes()})
        for (const paint::Shape& one : shapes)
            if (one.name == name) return one;
    throw std::invalid_argument("no shape is called " + std::string(name));
}

} // namespace scenes
