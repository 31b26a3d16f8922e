// Arithmetic, comparisons and logic. Integers wrap around; reals become infinite or no number.
#include "formats/postscript/operators/operators.h"

#include <cmath>
#include <compare>
#include <functional>
#include <numbers>

namespace postscript {

namespace {

constexpr double Degree = std::numbers::pi / 180;

int32_t Wrap(int64_t value)
{
    return static_cast<int32_t>(value);
}

// Arithmetic

template<class Operation>
bool Combine(Context& context)
{
    Object a, b;
    if (!context.PopNumber(b) || !context.PopNumber(a))
        return false;
    if (a.kind == Kind::Integer && b.kind == Kind::Integer)
        return context.Push(Wrap(Operation()(int64_t(a.integer), int64_t(b.integer))));
    return context.Push(Operation()(a.GetReal(), b.GetReal()));
}

template<class Operation>
bool DivideIntegers(Context& context)
{
    Object a, b;
    if (!context.PopNumber(b) || !context.PopNumber(a))
        return false;
    if (b.GetInt() == 0)
        return context.Fail(Error::OutOfRange);
    return context.Push(Wrap(Operation()(int64_t(a.GetInt()), int64_t(b.GetInt()))));
}

bool OfTwoReals(Context& context, double (*function)(double, double))
{
    double operands[2];
    return context.PopNumbers(operands) && context.Push(function(operands[0], operands[1]));
}

bool OfReal(Context& context, double (*function)(double))
{
    Object x;
    return context.PopNumber(x) && context.Push(function(x.GetReal()));
}

// An integer stays one.
bool OfNumber(Context& context, double (*function)(double))
{
    Object x;
    if (!context.PopNumber(x))
        return false;
    const double result = function(x.GetReal());
    return x.kind == Kind::Integer ? context.Push(Truncate(result)) : context.Push(result);
}

double Atan(double y, double x)
{
    const double angle = std::atan2(y, x) / Degree;
    return angle < 0 ? std::fmod(angle + 360, 360) : angle;
}

bool Srand(Context& context)
{
    Object seed;
    if (!context.PopNumber(seed))
        return false;
    context.random.state = static_cast<uint32_t>(seed.GetInt());
    return true;
}

// Comparisons

// Nothing for kinds that have no order
std::optional<std::partial_ordering> Order(Context& context, const Object& a, const Object& b)
{
    const auto is_text = [](const Object& object) { return object.kind == Kind::Name || object.kind == Kind::String; };
    if (a.IsNumber() && b.IsNumber())
        return a.GetReal() <=> b.GetReal();
    if (is_text(a) && is_text(b))
        return TextOf(context, a) <=> TextOf(context, b);
    return std::nullopt;
}

bool AreSame(const Object& a, const Object& b)
{
    if (a.kind != b.kind)
        return false;
    if (a.IsComposite())
        return a.composite == b.composite;
    return a.kind == Kind::Operator ? a.action == b.action : a.GetInt() == b.GetInt();
}

template<bool wanted>
bool TestEquality(Context& context)
{
    Object a, b;
    if (!context.Pop(b) || !context.Pop(a))
        return false;
    const auto order = Order(context, a, b);
    return context.Push((order ? std::is_eq(*order) : AreSame(a, b)) == wanted);
}

bool TestOrder(Context& context, bool (*test)(std::partial_ordering))
{
    Object a, b;
    if (!context.Pop(b) || !context.Pop(a))
        return false;
    const auto order = Order(context, a, b);
    return order ? context.Push(test(*order)) : context.Fail(Error::WrongKind);
}

// Logic

template<class Operation>
bool CombineBits(Context& context)
{
    Object a, b;
    if (!context.Pop(b) || !context.Pop(a))
        return false;
    const int32_t bits = Operation()(a.GetInt(), b.GetInt());
    if (a.kind == Kind::Boolean && b.kind == Kind::Boolean)
        return context.Push(bits != 0);
    return b.IsNumber() ? context.Push(bits) : context.Fail(Error::WrongKind);
}

bool Not(Context& context)
{
    Object x;
    if (!context.Pop(x))
        return false;
    if (x.kind == Kind::Boolean)
        return context.Push(!x.integer);
    return x.kind == Kind::Integer ? context.Push(~x.integer) : context.Fail(Error::WrongKind);
}

bool BitShift(Context& context)
{
    Object bits, distance;
    if (!context.PopNumber(distance) || !context.PopNumber(bits))
        return false;
    const int32_t shift = distance.GetInt() % 32;
    return context.Push(shift > 0 ? Wrap(uint32_t(bits.GetInt()) << shift) : bits.GetInt() >> -shift);
}

} // namespace

OperatorTable MathOperators()
{
    using Ordering = std::partial_ordering;
    static constexpr Operator table[] = {
        {"add", Combine<std::plus<>>},
        {"sub", Combine<std::minus<>>},
        {"mul", Combine<std::multiplies<>>},
        {"idiv", DivideIntegers<std::divides<>>},
        {"mod", DivideIntegers<std::modulus<>>},
        {"div", [](Context& c) { return OfTwoReals(c, [](double a, double b) { return a / b; }); }},
        {"exp", [](Context& c) { return OfTwoReals(c, [](double a, double b) { return std::pow(a, b); }); }},
        {"atan", [](Context& c) { return OfTwoReals(c, Atan); }},
        {"abs", [](Context& c) { return OfNumber(c, [](double x) { return std::abs(x); }); }},
        {"neg", [](Context& c) { return OfNumber(c, [](double x) { return -x; }); }},
        {"round", [](Context& c) { return OfNumber(c, [](double x) { return std::floor(x + 0.5); }); }},
        {"truncate", [](Context& c) { return OfNumber(c, [](double x) { return double(Truncate(x)); }); }},
        {"ceiling", [](Context& c) { return OfReal(c, [](double x) { return std::ceil(x); }); }},
        {"floor", [](Context& c) { return OfReal(c, [](double x) { return std::floor(x); }); }},
        {"sqrt", [](Context& c) { return OfReal(c, [](double x) { return std::sqrt(x); }); }},
        {"ln", [](Context& c) { return OfReal(c, [](double x) { return std::log(x); }); }},
        {"log", [](Context& c) { return OfReal(c, [](double x) { return std::log10(x); }); }},
        {"sin", [](Context& c) { return OfReal(c, [](double x) { return std::sin(x * Degree); }); }},
        {"cos", [](Context& c) { return OfReal(c, [](double x) { return std::cos(x * Degree); }); }},
        {"rand", [](Context& c) { return c.Push(c.random.Next()); }},
        {"rrand", [](Context& c) { return c.Push(c.random.Next()); }},
        {"srand", Srand},
        {"eq", TestEquality<true>},
        {"ne", TestEquality<false>},
        {"ge", [](Context& c) { return TestOrder(c, [](Ordering order) { return std::is_gteq(order); }); }},
        {"gt", [](Context& c) { return TestOrder(c, [](Ordering order) { return std::is_gt(order); }); }},
        {"le", [](Context& c) { return TestOrder(c, [](Ordering order) { return std::is_lteq(order); }); }},
        {"lt", [](Context& c) { return TestOrder(c, [](Ordering order) { return std::is_lt(order); }); }},
        {"and", CombineBits<std::bit_and<>>},
        {"or", CombineBits<std::bit_or<>>},
        {"xor", CombineBits<std::bit_xor<>>},
        {"not", Not},
        {"bitshift", BitShift},
        {"true", [](Context& c) { return c.Push(true); }},
        {"false", [](Context& c) { return c.Push(false); }},
    };
    return table;
}

} // namespace postscript
