/*
 * Evaluates one calculator function in a fresh PostScript context: the inputs go onto the operand
 * stack, the program runs, and what is left there becomes the result.
 */
#include "formats/postscript/calculator.h"

#include "formats/postscript/context.h"

std::optional<std::vector<double>> RunCalculatorFunction(std::string_view program, std::span<const double> inputs)
{
    constexpr std::string_view blank(" \t\n\v\f\r\0", 7);
    program.remove_prefix(std::min(program.find_first_not_of(blank), program.size()));
    // Nothing but blanks gives npos here, and npos + 1 wraps to 0, which leaves an empty program.
    program = program.substr(0, program.find_last_not_of(blank) + 1);
    program.remove_prefix(program.starts_with('{'));
    program.remove_suffix(program.ends_with('}'));

    // Such a function has no loops.
    postscript::Context context({.steps = 100'000, .bytes = 16 << 20});
    for (const double input : inputs)
        context.Push(input);
    if (!context.RunWithoutHeader(program))
        return std::nullopt;
    std::vector<double> outputs;
    for (const postscript::Object& operand : context.operands)
        outputs.push_back(operand.IsNumber() ? operand.GetReal() : 0);
    return outputs;
}
