// Reads the text of a script for the parser: white space, words, operators, strings, numbers; and reports errors.
//
// The parser looks one token ahead and can go back to any place it remembers. The first error ends the parse: from then
// on `Failed` holds, and every function returns at once. Nodes and lists are made here, in the pool of the tree.
#pragma once

#include "base/CuFormat.h"
#include "base/CuMemPool.h"
#include "script/catalogue/CwSKeyword.h"
#include "script/parser/CwSMsg.h"
#include "script/parser/CwSSyntaxTree.h"

#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <tuple>
#include <vector>

// What the parser must know about the text, and how it reports.
struct CwSParseContext
{
    std::string fileName;                    // empty for a text that is no file: its nodes have no lines
    bool reportErrors = true;                // off: an error only fails the parse
    std::vector<CwSMsg>* messages = nullptr; // collects the errors, in place of the thread's messages
};

class CwSScanner
{
protected:
    struct Place
    {
        const char* at;
        std::uint32_t line;
    };

    // The word or the operator at the cursor. AND, OR and MOD are both.
    struct Token
    {
        const char* at = nullptr;
        const char* end = nullptr;
        CwSKeyword keyword = CwSKeyword::None;
        CwSOperator op = CwSOperator::None;
        bool isWord = false;
        bool assigns = false; // "+=" and the like
    };

    // What a parse function returns after an error: no node, or false.
    struct Failure
    {
        template <class Node>
        operator Node* () const noexcept
        {
            return nullptr;
        }
        template <class Value>
        operator std::optional<Value> () const noexcept
        {
            return std::nullopt;
        }
        operator bool () const noexcept { return false; }
    };

    // The text lies in the pool, ends with a NUL and lives as long as the tree.
    CwSScanner (CuMemPool& pool, std::string_view text, CwSParseContext context);

    // ---- The cursor

    void SkipWhite () noexcept
    {
        for (; CuIsWhite (*at_); ++at_)
            line_ += *at_ == '\n';
    }
    Place Here () noexcept
    {
        SkipWhite ();
        return {at_, line_};
    }
    Place Cursor () const noexcept { return {at_, line_}; } // white space not skipped
    void GoTo (Place place) noexcept { at_ = place.at, line_ = place.line; }
    bool AtEnd () noexcept { return Here ().at >= end_; }

    const Token& Peek () noexcept
    {
        SkipWhite ();
        if (token_.at != at_)
            ReadToken ();
        return token_;
    }
    bool IsAt (CwSKeyword keyword) noexcept { return Peek ().keyword == keyword; }
    bool IsAt (char c) noexcept { return *Here ().at == c; }

    // Each moves behind what it names, if that is what stands here.
    bool Take (CwSKeyword keyword) noexcept
    {
        if (!IsAt (keyword))
            return false;
        at_ = token_.end;
        return true;
    }
    bool Take (char c) noexcept
    {
        if (!IsAt (c))
            return false;
        ++at_;
        return true;
    }
    CwSOperator TakeOperator () noexcept { return at_ = Peek ().end, token_.op; }
    std::string_view TakeName () noexcept; // empty where no name stands

    // For what is neither word nor operator.
    bool IsAtText (std::string_view text) noexcept;
    bool TakeDirectly (std::string_view text) noexcept;           // without white space in front
    std::string_view TakeCharacters (std::size_t count) noexcept; // fewer at the end of the text
    bool TakeTag (std::string_view tag) noexcept;                 // "#EndRange": no longer word may stand there
    std::string_view PeekLine () const noexcept { return Rest ().substr (0, Rest ().find ('\n')); }
    std::string_view TakeLine () noexcept; // and its end
    std::string_view Rest () const noexcept { return {at_, end_}; }

    // ---- Literals

    // Neighbours of the same kind are joined, and a doubled quote stands for one. Nothing after an error.
    std::optional<std::string_view> ParseStringConst (char quote);

    // Whole numbers and those with a point; null where no number stands.
    CwSLit* ParseNumber ();

    // ---- Errors

    bool Failed () const noexcept { return failed_; }

    // Reports an error and fails the parse. The place is where the text shows what is wrong.
    template <class... Arguments>
    Failure Fail (Place place, int id, const CuText& text, Arguments&&... arguments)
    {
        if (!failed_)
        {
            ReportParseError (id, CuFormat (text, arguments...), place);
            if (const CuText* const slip = SlipAt (place))
                Explain (place, 0, *slip);
        }
        failed_ = true;
        return {};
    }
    // The same for something that is missing at the cursor.
    template <class... Arguments>
    Failure Fail (int id, const CuText& text, Arguments&&... arguments)
    {
        return Fail (BehindLastToken (), id, text, arguments...);
    }

    // A further message about the error that has just been reported: where the thing began that it broke.
    template <class... Arguments>
    Failure Explain (Place place, int id, const CuText& text, Arguments&&... arguments)
    {
        ReportParseError (id, CuFormat (text, arguments...), place);
        return {};
    }

    const CuText* SlipAt (Place place) const noexcept; // see CwSSlips.h; `Fail` has explained it

    // ---- Nodes

    template <class Node>
    Node* New (Place place)
    {
        Node* const node = pool_.New<Node> ();
        node->line = LineOf (place);
        return node;
    }
    std::uint32_t LineOf (Place place) const noexcept { return context_.fileName.empty () ? 0 : place.line; }

    // The copy of a list that the tree keeps.
    template <class Item>
    std::span<Item> Keep (std::span<const Item> items)
    {
        if (items.empty ())
            return {};
        Item* const kept = static_cast<Item*> (pool_.Alloc (items.size_bytes ()));
        std::uninitialized_copy (items.begin (), items.end (), kept);
        return {kept, items.size ()};
    }
    template <class Item>
    std::span<Item> Keep (const std::vector<Item>& items)
    {
        return Keep (std::span<const Item> (items));
    }

    // For the lists that scripts are full of: while they are read, all of a kind lie on one stack, until the tree gets
    // its copy. So only the innermost one of its kind may grow.
    template <class Item>
    class List
    {
    public:
        explicit List (CwSScanner& scanner)
            : scanner_ (scanner), items_ (std::get<std::vector<Item>> (scanner.stacks_)), start_ (items_.size ())
        {
        }
        ~List () { items_.resize (start_); }
        List (const List&) = delete;
        List& operator= (const List&) = delete;

        void Add (const Item& item) { items_.push_back (item); }
        bool IsEmpty () const noexcept { return items_.size () == start_; }
        std::span<Item> Freeze () { return scanner_.Keep (std::span<const Item> (items_).subspan (start_)); }

    private:
        CwSScanner& scanner_;
        std::vector<Item>& items_;
        std::size_t start_;
    };

    CuMemPool& pool_;
    const CwSParseContext context_;

private:
    void ReadToken () noexcept;
    Place BehindLastToken () noexcept;
    void ReportParseError (int id, std::string text, Place place);

    const char* const start_;
    const char* const end_;
    const char* at_;
    std::uint32_t line_ = 1;
    bool failed_ = false;
    Token token_;
    std::tuple<std::vector<CwSTerm>, std::vector<CwSExpr*>, std::vector<CwSNamedExpr>, std::vector<CwSAccessElem>,
               std::vector<CwSStmnt>, std::vector<CwSExprStmnts>, std::vector<CwSVarDecl*>>
        stacks_;
};
