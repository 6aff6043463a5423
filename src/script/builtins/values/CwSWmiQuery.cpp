// The queries of the store:
//
// query      = "SELECT" ( "*" | name { "," name } ) "FROM" name [ "WHERE" any ]
// any        = all { "OR" all }
// all        = one { "AND" one }
// one        = "NOT" one | "(" any ")" | name "IS" [ "NOT" ] "NULL" | name operator constant
// operator   = "=" | "<>" | "!=" | "<" | "<=" | ">" | ">=" | "LIKE"
// constant   = text in ' or " | number | "TRUE" | "FALSE" | "NULL"
#include "script/builtins/values/CwSWmiStore.h"

#include "base/CuDepthGuard.h"
#include "base/CuNumber.h"
#include "base/CuStr.h"
#include "text/CuRegex.h"

#include <algorithm>
#include <memory>

namespace
{
using namespace CwSWmiStore;
using Condition = std::function<bool (const Object& object)>;

CwSVariant valueOf (const Object& object, std::string_view name)
{
    if (const std::optional<CwSVariant> value = object.Get (name))
        return *value;
    return {};
}

// Nothing where the two have no common order.
std::optional<int> compare (const CwSVariant& value, const CwSVariant& constant)
{
    const auto numberOf = [] (const CwSVariant& number) -> std::optional<double>
    {
        if (const auto* const truth = std::get_if<bool> (&number))
            return *truth;
        if (const auto* const whole = std::get_if<std::int64_t> (&number))
            return static_cast<double> (*whole);
        if (const auto* const fraction = std::get_if<double> (&number))
            return *fraction;
        const auto* const text = std::get_if<std::string> (&number);
        return text ? CuReadDouble (*text) : std::nullopt;
    };
    const auto* const a = std::get_if<std::string> (&value);
    const auto* const b = std::get_if<std::string> (&constant);
    if (a && b)
        return CuStrICmp (*a, *b);
    const std::optional<double> x = numberOf (value), y = numberOf (constant);
    return x && y ? std::optional (*x < *y ? -1 : *x > *y) : std::nullopt;
}

// "%" stands for any characters, "_" for one, brackets for one of those between them.
std::string likePattern (std::string_view text)
{
    std::string pattern;
    for (std::size_t i = 0; i < text.size (); ++i)
        if (text[i] == '%')
            pattern += "[\\s\\S]*";
        else if (text[i] == '_')
            pattern += "[\\s\\S]";
        else if (const std::size_t end = text[i] == '[' ? text.find (']', i + 2) : text.npos; end != text.npos)
        {
            for (; i < end; ++i)
                (pattern += text[i] == '\\' ? "\\" : "") += text[i];
            pattern += ']';
        }
        else
            (pattern += CuIsWordChar (text[i]) || text[i] == ' ' ? "" : "\\") += text[i];
    return pattern;
}

class Parser
{
public:
    explicit Parser (std::string_view text) : rest_ (text) { Next (); }

    bool Read ()
    {
        if (!TakeWord ("SELECT"))
            return false;
        if (!Take ("*"))
            do
                if (!TakeName (selected.emplace_back ()))
                    return false;
            while (Take (","));
        std::string name;
        if (!TakeWord ("FROM") || !TakeName (name))
            return false;
        type = FindClass (name);
        if (type && !std::ranges::all_of (selected, [&] (const std::string& each) { return IsProperty (each); }))
            return false;
        if (TakeWord ("WHERE") && !ReadAny (condition))
            return false;
        return kind_ == End;
    }

    std::vector<std::string> selected; // none for all
    const Class* type = nullptr;
    Condition condition;

private:
    enum Kind
    {
        End,
        Word,
        Number,
        Quoted,
        Symbol,
        Broken
    };

    void Next ()
    {
        rest_ = CuSkipWhite (rest_);
        text_.clear ();
        if (rest_.empty ())
        {
            kind_ = End;
            return;
        }
        const char c = rest_[0];
        std::size_t length = 1;
        if (c == '"' || c == '\'')
            return NextQuoted (c);
        if (std::size_t used = 0; (CuIsDigit (c) || c == '-') && CuReadDouble (rest_, &used))
        {
            kind_ = Number;
            length = used;
        }
        else if (CuIsWordChar (c))
        {
            kind_ = Word;
            length = std::ranges::find_if_not (rest_, CuIsWordChar) - rest_.begin ();
        }
        else
        {
            kind_ = Symbol;
            length += rest_.size () > 1 && (rest_[1] == '=' || (c == '<' && rest_[1] == '>')) &&
                      std::string_view ("<>!").find (c) != std::string_view::npos;
        }
        text_ = rest_.substr (0, length);
        rest_.remove_prefix (length);
    }

    void NextQuoted (char quote)
    {
        for (std::size_t i = 1; i < rest_.size (); ++i)
        {
            if (rest_[i] == quote)
            {
                kind_ = Quoted;
                rest_.remove_prefix (i + 1);
                return;
            }
            if (rest_[i] == '\\' && i + 1 < rest_.size ())
                ++i;
            text_ += rest_[i];
        }
        kind_ = Broken;
    }

    bool TakeAs (Kind kind, std::string_view text)
    {
        const bool isHere = kind_ == kind && CuStrIEqual (text_, text);
        if (isHere)
            Next ();
        return isHere;
    }
    bool TakeWord (std::string_view word) { return TakeAs (Word, word); }
    bool Take (std::string_view symbol) { return TakeAs (Symbol, symbol); }
    bool TakeName (std::string& name)
    {
        if (kind_ != Word)
            return false;
        name = text_;
        Next ();
        return true;
    }

    // Without a class nothing is known, and the class is what is wrong.
    bool IsProperty (std::string_view name) const
    {
        return !type || name.starts_with ("__") ||
               std::ranges::any_of (type->properties,
                                    [&] (std::string_view each) { return CuStrIEqual (each, name); });
    }

    bool ReadAny (Condition& result)
    {
        if (!ReadAll (result))
            return false;
        while (TakeWord ("OR"))
        {
            Condition right;
            if (!ReadAll (right))
                return false;
            result = [left = std::move (result), right = std::move (right)] (const Object& object)
            { return left (object) || right (object); };
        }
        return true;
    }

    bool ReadAll (Condition& result)
    {
        if (!ReadOne (result))
            return false;
        while (TakeWord ("AND"))
        {
            Condition right;
            if (!ReadOne (right))
                return false;
            result = [left = std::move (result), right = std::move (right)] (const Object& object)
            { return left (object) && right (object); };
        }
        return true;
    }

    bool ReadOne (Condition& result)
    {
        const CuDepthGuard depth;
        if (!depth)
            return false;
        if (TakeWord ("NOT"))
        {
            Condition inner;
            if (!ReadOne (inner))
                return false;
            result = [inner = std::move (inner)] (const Object& object) { return !inner (object); };
            return true;
        }
        if (Take ("("))
            return ReadAny (result) && Take (")");
        std::string name;
        if (!TakeName (name) || !IsProperty (name))
            return false;
        if (!TakeWord ("IS"))
            return ReadComparison (name, result);
        const bool isNot = TakeWord ("NOT");
        result = NullTest (name, !isNot);
        return TakeWord ("NULL");
    }

    static Condition NullTest (const std::string& name, bool wanted)
    {
        return [name, wanted] (const Object& object)
        { return std::holds_alternative<std::monostate> (valueOf (object, name)) == wanted; };
    }

    bool ReadComparison (const std::string& name, Condition& result)
    {
        const std::string comparison = text_;
        const bool isLike = TakeWord ("LIKE");
        if (!isLike)
        {
            if (kind_ != Symbol)
                return false;
            Next ();
        }
        const Kind kind = kind_;
        CwSVariant constant;
        if (kind == Quoted)
            constant = text_;
        else if (kind == Number)
        {
            const double number = *CuReadDouble (text_);
            constant = number;
        }
        else if (kind == Word && (CuStrIEqual (text_, "TRUE") || CuStrIEqual (text_, "FALSE")))
            constant = CuStrIEqual (text_, "TRUE");
        else if (kind != Word || !CuStrIEqual (text_, "NULL"))
            return false;
        Next ();

        if (isLike)
        {
            const auto* const pattern = std::get_if<std::string> (&constant);
            const auto regex = std::make_shared<CuRegex> ();
            if (!pattern || !regex->Compile (likePattern (*pattern), CuRegex::Ecma))
                return false;
            result = [name, regex] (const Object& object)
            {
                bool matched = false;
                return regex->Match (TextOf (valueOf (object, name)), matched) && matched;
            };
            return true;
        }

        constexpr std::string_view operators[] {"=", "<>", "!=", "<", "<=", ">", ">="};
        if (std::ranges::find (operators, comparison) == std::end (operators))
            return false;
        const bool isEqual = comparison == "=", isDifferent = comparison == "<>" || comparison == "!=";
        if (std::holds_alternative<std::monostate> (constant))
        {
            result = NullTest (name, isEqual);
            return isEqual || isDifferent;
        }
        result = [=] (const Object& object)
        {
            const std::optional<int> order = compare (valueOf (object, name), constant);
            if (!order)
                return false;
            if (isEqual || isDifferent)
                return (*order == 0) == isEqual;
            return comparison[0] == '<' ? *order < 0 || (*order == 0 && comparison.size () == 2)
                                        : *order > 0 || (*order == 0 && comparison.size () == 2);
        };
        return true;
    }

    std::string_view rest_;
    Kind kind_ = End;
    std::string text_;
};
}

CwSWmiStore::Status CwSWmiStore::Query (std::string_view text, std::vector<Object>& found)
{
    Parser query (text);
    if (!query.Read ())
        return Status::InvalidQuery;
    if (!query.type)
        return Status::InvalidClass;
    for (Object& object : query.type->objects ())
    {
        if (query.condition && !query.condition (object))
            continue;
        if (!query.selected.empty ())
        {
            Values selected;
            for (const std::string& name : query.selected)
                if (const CwSVariant* const value = object.properties.Find (name))
                    selected.Set (name, *value);
            object.properties = std::move (selected);
        }
        found.push_back (std::move (object));
    }
    return Status::Done;
}
