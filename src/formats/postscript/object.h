// The values of PostScript programs.
#pragma once

#include <concepts>
#include <cstdint>
#include <memory>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <unordered_map>
#include <utility>
#include <vector>

namespace postscript {

class CVX_PostscriptVMContext;
using Context = CVX_PostscriptVMContext;

enum class Kind : uint8_t {
    Boolean = 1,
    Integer = 3,
    Mark = 4,
    Name = 5,
    Null = 6,
    Operator = 7,
    Real = 8,
    Array = 9, // procedures too
    Dict = 10,
    File = 11,
    GState = 12,
    Save = 14,
    String = 15,
    Comment = 16,
    StructuredComment = 17,
};

enum class Access : uint8_t { Unlimited, ReadOnly, ExecuteOnly, None }; // reported, never enforced

struct Attributes {
    bool executable = false;
    Access access = Access::Unlimited;
};

enum class Bracket { OpenArray, CloseArray, OpenDict, CloseDict };

using Name = const std::string*; // a heap has one for each text

struct Operator {
    const char* name;
    bool (*execute)(Context& context); // false when it fails
};

// What all its holders share, attributes too. The heap owns it.
struct Composite {
    virtual ~Composite() = default;
    virtual void ListHeld(std::vector<Composite*>&) const {}
    virtual size_t Bytes() const { return 64; } // roughly

    Attributes attributes;
    bool reached = false;
};

struct Array;
struct String;
struct Dict;
struct File;

// Copied freely. A composite one is good until the heap next collects, unless the context holds it.
struct CVX_PostscriptVM_Object {
    CVX_PostscriptVM_Object() = default; // null
    CVX_PostscriptVM_Object(bool value) : kind(Kind::Boolean), integer(value) {}
    CVX_PostscriptVM_Object(int32_t value) : kind(Kind::Integer), integer(value) {}
    CVX_PostscriptVM_Object(double value) : kind(Kind::Real), real(value) {}
    CVX_PostscriptVM_Object(Bracket value) : kind(Kind::Mark), bracket(value) {}
    CVX_PostscriptVM_Object(Name value, bool executable = false) : kind(Kind::Name), own{executable}, name(value) {}
    CVX_PostscriptVM_Object(const Operator* value) : kind(Kind::Operator), own{true}, action(value) {}
    template<std::derived_from<Composite> Type>
    CVX_PostscriptVM_Object(Type* value) : kind(Type::kind), composite(value)
    {
    }
    CVX_PostscriptVM_Object(const char*) = delete; // would be a boolean

    // Kinds
    bool IsNumber() const { return kind == Kind::Integer || kind == Kind::Real; }
    bool IsComposite() const { return kind >= Kind::Array && kind <= Kind::String; }
    bool IsExecutable() const { return (IsComposite() ? composite->attributes : own).executable; }
    bool IsProcedure() const { return kind == Kind::Array && IsExecutable(); }
    Attributes& GetAttributes() { return IsComposite() ? composite->attributes : own; }
    template<class Type>
    Type* As() const // null for another kind
    {
        return kind == Type::kind ? static_cast<Type*>(composite) : nullptr;
    }

    // Every kind answers these; with 0 or nothing when it has no such thing.
    int32_t GetInt() const;
    double GetReal() const;
    std::string_view GetText() const; // up to the first zero byte
    int32_t Length() const;

    void ListIn(std::vector<Composite*>& held) const;

    Kind kind = Kind::Null;
    Attributes own; // of a simple object
    union {
        int32_t integer = 0; // of a boolean too
        double real;
        Bracket bracket;
        Name name;
        const Operator* action;
        Composite* composite;
    };
};
using Object = CVX_PostscriptVM_Object;

// An interval shares the elements of the whole that it was cut from.
struct Array : Composite {
    static constexpr Kind kind = Kind::Array;
    explicit Array(std::vector<Object> objects = {}) : stored(std::move(objects)), elements(stored) {}
    Array(Array& source, size_t index, size_t count);
    void ListHeld(std::vector<Composite*>& held) const override;
    size_t Bytes() const override { return 96 + stored.capacity() * sizeof(Object); }

    std::vector<Object> stored;
    std::span<Object> elements;
    Array* whole = nullptr;
};

struct String : Composite {
    static constexpr Kind kind = Kind::String;
    explicit String(std::string bytes) : stored_(std::move(bytes)), length_(stored_.size()) {}
    String(String& source, size_t index, size_t count);
    void ListHeld(std::vector<Composite*>& held) const override;
    size_t Bytes() const override { return 96 + stored_.capacity(); }

    char* Data() { return (whole_ ? whole_->stored_ : stored_).data() + offset_; }
    std::string_view View() { return {Data(), length_}; }
    void SetText(std::string_view text); // over the first bytes; the string grows when it must

    bool is_ascii85 = false; // it holds the digits

private:
    std::string stored_;
    String* whole_ = nullptr;
    size_t offset_ = 0, length_ = 0;
};

struct Pattern;

// Keys are texts: all numbers are the one empty key.
struct Dict : Composite {
    static constexpr Kind kind = Kind::Dict;
    static constexpr size_t EntryBytes = 56;
    explicit Dict(std::string_view own_name = {}) : name(own_name) {}
    void ListHeld(std::vector<Composite*>& held) const override;
    size_t Bytes() const override { return 256 + entries.size() * EntryBytes; }

    Object* Find(Name key);
    std::vector<Name> SortedKeys() const;

    std::string name;
    std::unordered_map<Name, Object> entries;
    std::shared_ptr<const Pattern> pattern; // of what makepattern made
};

enum class Filter { Ascii85, AsciiHex, RunLength, Flate, Lzw, Dct, Fax, SubFile, Unknown };

struct FilterStep {
    FilterStep(Filter which) : filter(which) {}

    Filter filter;
    int32_t predictor = 1, colors = 1, bits = 8, columns = 1; // of Flate and LZW
    int32_t fax_kind = 0, fax_columns = 1728, fax_rows = 0;   // of fax pages; below 0 is group 4
    bool is_black_1 = false, aligns_rows = false;
    std::string end_mark; // of a part of the file, which may hold some more of them
    int32_t end_count = 0;
};

// No file of the disk is ever opened.
struct File : Composite {
    static constexpr Kind kind = Kind::File;
    size_t Bytes() const override { return 160 + unpacked.capacity(); }

    void ListHeld(std::vector<Composite*>& held) const override;
    std::string_view ReadBytes(size_t count); // fewer at the end of the window

    File* source = nullptr;          // that the last filter was put on
    std::vector<FilterStep> filters; // that nothing was read through yet
    std::string unpacked;            // what came out of those before
    std::string_view window;         // on that, or on the binary section that is being read
    size_t consumed = 0;
    bool is_program = false;   // its data follows in the program's own text
    bool holds_colors = false; // red, green and blue, whatever the color space says
};

struct Save : Composite {
    static constexpr Kind kind = Kind::Save;
};

// Owns the names and composite objects of one run, however they refer to each other.
class Heap {
public:
    template<class Type, class... Arguments>
    Type* Make(Arguments&&... arguments)
    {
        objects_.push_back(std::make_unique<Type>(std::forward<Arguments>(arguments)...));
        object_bytes_ += objects_.back()->Bytes();
        return static_cast<Type*>(objects_.back().get());
    }
    Name Intern(std::string_view text);
    Name KeyOf(const Object& object) { return object.kind == Kind::Name ? object.name : Intern(object.GetText()); }
    void Put(Dict& dict, Name key, Object value);
    void Put(Dict& dict, std::string_view key, Object value) { Put(dict, Intern(key), value); }
    Object Get(Dict& dict, std::string_view key); // null when it isn't there

    void CountGrowth(size_t bytes) { object_bytes_ += bytes; } // of an object
    void CountKept(size_t bytes) { kept_bytes_ += bytes; }     // what stays to the end of the run
    size_t Bytes() const { return object_bytes_ + kept_bytes_; }

    bool IsWorthCollecting() const { return object_bytes_ > collect_at_; }
    void Collect(std::vector<Composite*> held); // deletes what can't be reached from these

private:
    static constexpr size_t LeastGarbage = 8 << 20;

    std::vector<std::unique_ptr<Composite>> objects_;
    std::unordered_map<std::string_view, std::unique_ptr<const std::string>> names_;
    size_t object_bytes_ = 0, kept_bytes_ = 0, collect_at_ = LeastGarbage;
};

// Numbers
int32_t Truncate(double value); // the lowest integer for what doesn't fit
std::optional<int32_t> ParseIntegerToken(std::string_view token);
std::optional<double> ParseRealToken(std::string_view token);

} // namespace postscript
