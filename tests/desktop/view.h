// What the watched program tells a test about itself, as a text that passes between them.
#pragma once

#include "geometry/plane.h"

#include <cstdint>
#include <iomanip>
#include <sstream>
#include <string>
#include <vector>

struct View {
    struct Control { // in pixels of its window
        int parent = 0, id = 0;
        std::string text;
        int x = 0, y = 0, width = 0, height = 0;
    };
    struct Layer {
        std::string name;
        uint32_t fill = 0; // 0xBBGGRR
        Bounds inches;
    };

    std::string title; // of the active window; empty while there is none
    std::vector<Control> controls;
    bool types_file_name = false; // the file chooser's box has the focus
    std::string file_name;
    Point mat_origin; // in pixels of the main window
    double pixels_per_inch = 0;
    std::vector<Layer> layers;

    Point PixelOf(Point inches) const { return mat_origin + inches * pixels_per_inch; }

    std::string Write()
    {
        std::ostringstream stream;
        stream.precision(12);
        Visit([&]<class Field>(Field& field) {
            if constexpr (std::is_same_v<Field, std::string>)
                stream << std::quoted(field) << '\n';
            else
                stream << field << ' ';
        });
        return stream.str();
    }

    static View Read(const std::string& text)
    {
        View view;
        std::istringstream stream(text);
        view.Visit([&]<class Field>(Field& field) {
            if constexpr (std::is_same_v<Field, std::string>)
                stream >> std::quoted(field);
            else
                stream >> field;
        });
        return view;
    }

private:
    void Visit(auto visit)
    {
        const auto each = [&](auto&... fields) { (visit(fields), ...); };
        size_t control_count = controls.size(), layer_count = layers.size();
        each(title, types_file_name, file_name, mat_origin.x, mat_origin.y, pixels_per_inch, control_count,
             layer_count);
        controls.resize(control_count);
        layers.resize(layer_count);
        for (auto& [parent, id, text, x, y, width, height] : controls)
            each(parent, id, x, y, width, height, text);
        for (auto& [name, fill, inches] : layers)
            each(fill, inches.left, inches.top, inches.right, inches.bottom, name);
    }
};
