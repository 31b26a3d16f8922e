// The calculator functions of PDF files, which are small PostScript programs.
#pragma once

#include <optional>
#include <span>
#include <string_view>
#include <vector>

// Runs the program, with or without its outer braces, on the inputs. The result is what it leaves on the stack, from
// the bottom up; what is no number counts as 0. Nothing when it fails or takes more steps than such a function needs.
std::optional<std::vector<double>> RunCalculatorFunction(std::string_view program, std::span<const double> inputs);
