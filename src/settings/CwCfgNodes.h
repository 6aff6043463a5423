// What a configuration file holds in memory.
//
// Elements keep their order and stay where they are while others come and go. Those with a name are found by it at
// once, without regard to case, nor to blanks around it, which no file keeps; of several with one name, the first one
// counts.
#pragma once

#include "base/CuStr.h"

#include <algorithm>
#include <cstdint>
#include <iterator>
#include <list>
#include <optional>
#include <string>
#include <string_view>
#include <unordered_map>
#include <utility>

template <class Node, std::string Node::*Name = &Node::name>
class CwCfgNodes
{
public:
    using Iterator = typename std::list<Node>::iterator;

    CwCfgNodes () = default;
    CwCfgNodes (const CwCfgNodes& other) : nodes_ (other.nodes_) { BuildIndex (); }
    CwCfgNodes (CwCfgNodes&&) noexcept = default;
    CwCfgNodes& operator= (CwCfgNodes other) noexcept
    {
        nodes_.swap (other.nodes_);
        index_.swap (other.index_);
        return *this;
    }

    Node* Find (std::string_view name)
    {
        const auto found = index_.find (name);
        return found == index_.end () ? nullptr : &*found->second.first;
    }
    const Node* Find (std::string_view name) const { return const_cast<CwCfgNodes*> (this)->Find (name); }

    // Behind the others, also when the name is taken.
    Node& Add (Node node) { return Insert (nodes_.end (), std::move (node)); }

    Node& Insert (Iterator behind, Node node)
    {
        const Iterator added = nodes_.insert (behind, std::move (node));
        const std::string_view name = (*added).*Name;
        Index (added);
        if (behind != nodes_.end () && IsAmbiguous (name)) // it may be the first one now
        {
            const Place place {FindFrom (nodes_.begin (), name), index_.find (name)->second.count};
            index_.erase (name);
            index_.emplace ((*place.first).*Name, place);
        }
        return *added;
    }

    // The first one of that name.
    void Remove (std::string_view name)
    {
        const auto found = index_.find (name);
        if (found == index_.end ())
            return;
        const Place place = found->second;
        index_.erase (found);
        const auto behind = std::next (place.first);
        if (place.count > 1)
        {
            const Iterator next = FindFrom (behind, name);
            index_.emplace ((*next).*Name, Place {next, place.count - 1});
        }
        nodes_.erase (place.first);
    }

    // Whether a name occurs more than once.
    bool IsAmbiguous (std::string_view name) const
    {
        const auto found = index_.find (name);
        return found != index_.end () && found->second.count > 1;
    }

    bool IsEmpty () const noexcept { return nodes_.empty (); }
    std::size_t Count () const noexcept { return nodes_.size (); }
    auto begin () noexcept { return nodes_.begin (); }
    auto end () noexcept { return nodes_.end (); }
    auto begin () const noexcept { return nodes_.begin (); }
    auto end () const noexcept { return nodes_.end (); }

private:
    struct Place
    {
        Iterator first;
        std::size_t count;
    };
    struct Hash
    {
        std::size_t operator() (std::string_view name) const noexcept { return CuNameHash () (CuTrim (name)); }
    };
    struct Equal
    {
        bool operator() (std::string_view a, std::string_view b) const noexcept
        {
            return CuStrIEqual (CuTrim (a), CuTrim (b));
        }
    };

    Iterator FindFrom (Iterator start, std::string_view name)
    {
        return std::find_if (start, nodes_.end (), [&] (const Node& node) { return Equal () (node.*Name, name); });
    }
    void Index (Iterator node) { ++index_.try_emplace ((*node).*Name, Place {node, 0}).first->second.count; }
    void BuildIndex ()
    {
        for (auto node = nodes_.begin (); node != nodes_.end (); ++node)
            Index (node);
    }

    std::list<Node> nodes_;
    std::unordered_map<std::string_view, Place, Hash, Equal> index_; // by the names in the nodes
};

// Comments are whole lines, each with its line feed.
struct CwCfgEntry
{
    std::string name, value, comment;
};

struct CwCfgListItem
{
    std::string text, comment;
};

struct CwCfgSection
{
    std::string name, comment;
    bool isRaw = false; // its lines are kept as they are
    CwCfgNodes<CwCfgEntry> entries;
    CwCfgNodes<CwCfgListItem, &CwCfgListItem::text> items;
};

struct CwCfgVersion
{
    std::string name; // empty for what belongs to all versions
    CwCfgNodes<CwCfgSection> sections;
};

// A text that dialogs show, for programs that translate them.
struct CwCfgMessage
{
    // What translators and their tools note behind a text, by bits.
    static constexpr std::string_view qualifierNames[] = {"SI_SC_OPT",   "SI_DUPLI_FMT",   "SI_SKIP_FMT",
                                                          "SI_DIFF_FMT", "SI_SC_DUPLI",    "SI_SC_MSGBOX_BTN",
                                                          "SI_DIFF_END", "SI_ENCLOSE_FMT", "SI_CONTROL"};

    // Texts in one block have keyboard shortcuts that must not collide.
    enum class Block : std::uint8_t
    {
        None,
        First,
        FirstOfWizard,
        Further
    };

    std::string name; // its id
    std::optional<std::string> german, english;
    std::uint32_t germanQualifiers = 0, englishQualifiers = 0;
    Block block = Block::None;
};
