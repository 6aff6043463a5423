// Trees: handles that never lie, sizes and depths that break careless code, texts that can be read back.
#include "steps.h"

#include "script/value/CwSTree.h"

#include <algorithm>
#include <map>
#include <random>

namespace
{
using Handle = CwSTree::Handle;

// Reads a tree from its text form. There a pair of braces holds the nodes side by side, N"name"
// for an element and T"text" for a text, each followed by its attributes and its children in
// braces: {N"a"{"x""1"}{T"t"{}{}}} is an element a with x = 1 and the text t in it. The tests
// change trees through handles and compare them by this text, by namesOf or with a model kept
// beside the tree. Handle 0 stands for no node, or for the top level where a parent is expected.
CwSValue treeOf (std::string_view text)
{
    return valueOf ("Tr", text);
}

// Gives a tree that can be changed even from a const value, since const covers the value and not
// the object behind it.
CwSTree& in (const CwSValue& value)
{
    return value.Get<CwSTree> ();
}

// Names and texts from left to right.
std::string namesOf (const CwSTree& tree, Handle parent)
{
    std::string names;
    // With parent 0 the walk starts at the first node of the top level. An element adds its name
    // and a text node its text.
    for (Handle node = parent ? *tree.GetFirstChild (parent) : tree.GetRoot (); node;
         node = *tree.GetNextSibling (node))
        names += *tree.GetNodeName (node) + *tree.GetNodeText (node);
    return names;
}

TEST (TreeHandles, NameOneNodeOrNone)
{
    CwSTree tree, other;
    const Handle a = *tree.InsertNode ("a", std::nullopt), b = *tree.InsertNode ("b", std::nullopt, a);
    const Handle stranger = *other.InsertNode ("a", std::nullopt);
    ASSERT_TRUE (tree.DeleteNode (a));
    const Handle again = *tree.InsertNode ("c", std::nullopt); // in the place of one of them
    // Node a was deleted and b went with it as its child; stranger belongs to another tree, though
    // it was made the same way. The rest are numbers that name no node, among them 2 to the power
    // of 32, which a cut to 32 bits would turn into 0.
    const Handle invalid[] {a, b, stranger, 3, -1, 0x100000000, std::numeric_limits<Handle>::min ()};
    for (const Handle handle : invalid)
    {
        EXPECT_FALSE (tree.IsValidNode (handle));
        EXPECT_FALSE (tree.SetNodeName (handle, "x"));
        EXPECT_EQ (takeMessages (),
                   std::to_string (handle) + " is not a valid handle for this tree, or at this position.");
    }
    EXPECT_FALSE (tree.DeleteNode (CwSTree::atEnd));
    EXPECT_EQ (takeMessages (), "LAST is not a valid handle for this tree, or at this position.");
    EXPECT_TRUE (tree.IsValidNode (again));
    EXPECT_TRUE (tree.Clear ());
    EXPECT_FALSE (tree.IsValidNode (again));
    // An empty tree answers 0 without an error, for its root as for the children of the top level.
    EXPECT_EQ (tree.GetRoot (), 0);
    EXPECT_EQ (tree.GetFirstChild (0), 0);
}

TEST (Tree, KeepsItsOrder)
{
    CwSTree tree;
    // The last argument is the node to insert behind; 0 puts the new one at the end, so c follows
    // a until b goes between them.
    const Handle a = *tree.InsertNode ("a", std::nullopt), c = *tree.InsertNode ("c", std::nullopt, 0, 0);
    const Handle b = *tree.InsertNode ("b", std::nullopt, 0, a);
    tree.InsertNode ("0", std::nullopt, 0, CwSTree::atStart);
    EXPECT_EQ (namesOf (tree, 0), "0abc");
    EXPECT_FALSE (tree.InsertNode ("x", std::nullopt, a, b)); // which is no child of a
    // Naming c twice is refused, and the message tells the place in the list. Messages come newest
    // first, hence the one about b, from the call before, stands at the end.
    EXPECT_FALSE (tree.SetChildOrder (0, std::vector<Handle> {c, c}));
    EXPECT_EQ (takeMessages (), "The list's 2. element is invalid.\n" + std::to_string (b) +
                                    " is not a valid handle for this tree, or at this position.");
    // Nodes that are not listed keep their order behind the listed ones: from 0abc the list takes
    // c and a, then 0 and b follow.
    EXPECT_TRUE (tree.SetChildOrder (0, std::vector<Handle> {c, a}));
    EXPECT_EQ (namesOf (tree, 0), "ca0b");
    EXPECT_TRUE (tree.DeleteNode (a));
    EXPECT_EQ (tree.GetPrevSibling (b), tree.GetNextSibling (c));
    // With true the siblings form a ring, from the first to the last and back; with false the walk
    // ends with 0.
    EXPECT_EQ (tree.GetVirtualPrev (c, true), b);
    EXPECT_EQ (tree.GetVirtualNext (b, true), c);
    EXPECT_EQ (tree.GetVirtualNext (b, false), 0);

    const CwSValue mixed = treeOf (R"({T"z"{}{}N"b"{}{N"2"{}{}N"1"{}{}}T"A"{}{}N"a"{}{}})");
    // Elements come before texts, each group is sorted without regard to case, and the recursion
    // puts 1 before 2 below b.
    EXPECT_TRUE (in (mixed).Sort (0, CwSTree::SortAscending | CwSTree::SortRecursive));
    EXPECT_EQ (textOf (mixed), R"({N"a"{}{}N"b"{}{N"1"{}{}N"2"{}{}}T"A"{}{}T"z"{}{}})");
}

// What a node may have, and what is refused; then nothing is changed.
TEST (Tree, SeparatesTextsAndElements)
{
    const CwSValue value = treeOf (R"({N"a"{}{T"t"{}{}}})");
    CwSTree& tree = in (value);
    const Handle a = tree.GetRoot (), t = *tree.GetFirstChild (a);
    EXPECT_FALSE (tree.SetNodeName (t, "x"));
    EXPECT_FALSE (tree.SetNodeText (a, "x"));
    EXPECT_FALSE (tree.SetAttr (t, "x", "1"));
    EXPECT_FALSE (tree.InsertNode ("x", std::nullopt, t));
    EXPECT_FALSE (tree.InsertNode ("x", "y"));
    EXPECT_EQ (takeMessages (),
               "A tree node that contains text may not be named.\n"
               "A text node may not have any subnodes.\n"
               "The node already has a text; in this case it is not possible to set a name or attributes.\n"
               "The node already has a name; in this case it is not possible to set a text.\n"
               "The node already has a text; in this case it is not possible to set a name or attributes.");
    EXPECT_EQ (textOf (value), R"({N"a"{}{T"t"{}{}}})");

    EXPECT_TRUE (tree.SetNodeName (a, ""));
    // The X meets the x that is there, which gets the new value, keeps its spelling and moves
    // behind y. The empty name set before is written as a single space.
    EXPECT_TRUE (tree.SetAttr (a, "x", "1") && tree.SetAttr (a, "y", "2") && tree.SetAttr (a, "X", "3"));
    EXPECT_EQ (textOf (value), R"({N" "{"y""2""x""3"}{T"t"{}{}}})");
    EXPECT_EQ (tree.RemoveAttr (a, "Y"), true);
    EXPECT_EQ (tree.RemoveAttr (a, "Y"), false);
    EXPECT_EQ (tree.Replace (0, "T", "yy", CwSTree::ReplaceNodeText | CwSTree::ReplaceAttrText), 1);
    // The inserted text is not searched again, otherwise 333 would go on growing; the count stays
    // 1.
    EXPECT_EQ (tree.Replace (0, "3", "333", CwSTree::ReplaceAttrText), 1);
    EXPECT_EQ (textOf (value), R"({N" "{"x""333"}{T"yy"{}{}}})");
    ASSERT_TRUE (tree.InsertNode ({}, {})); // an element named " "
    CwSValue copy;
    EXPECT_TRUE (copy.CopyFrom (value));
    EXPECT_EQ (textOf (copy), textOf (value));
}

TEST (Tree, IsWrittenForPeople)
{
    const char* const text = R"({N"a"{"x""1<""y""2"}{T"h&i"{}{}N"b"{}{T"t"{}{}}N"c"{}{}}T"end"{}{}})";
    const CwSValue value = treeOf (text);
    EXPECT_EQ (textOf (value), text);
    EXPECT_EQ (in (value).PlainString (0, 2, CwSTree::Format::Text),
               "a (x = \"1<\" y = \"2\")\n  \"h&i\"\n  b\n    \"t\"\n  c\n\"end\"");
    // Starting from a node, just this node and what is below it are written, so "end" is missing.
    // An element that holds nothing but a text stays on one line.
    EXPECT_EQ (in (value).PlainString (in (value).GetRoot (), 1, CwSTree::Format::Xml),
               "<a x=\"1&lt;\" y=\"2\">\n h&amp;i\n <b>t</b>\n <c />\n</a>");
    EXPECT_EQ (in (treeOf ("")).GetPlainText (), "");
    EXPECT_EQ (textOf (treeOf (R"({T"a\00b"{}{}})")), R"({T"ab"{}{}})"); // and not cut off
    EXPECT_EQ (value.FormatPlain (), in (value).GetPlainText ());

    std::string all;
    // Each byte but zero goes through name, attribute name and value, quotes, braces and backslash
    // included, so the written form has to escape what would end a text early.
    for (int code = 1; code < 256; ++code)
        all += static_cast<char> (code);
    const CwSValue odd = treeOf ("");
    in (odd).InsertNode (all, std::nullopt);
    in (odd).SetAttr (in (odd).GetRoot (), all, all);
    const CwSValue back = treeOf (textOf (odd));
    EXPECT_EQ (in (back).GetAttr (in (back).GetRoot (), all), all);

    // The texts break the form in different ways: missing or open braces, something behind the
    // end, a quote that is not closed, a text node with a child or an attribute, and an attribute
    // without a value.
    for (const char* invalid : {"x", "{", "{}x", R"({N"a"{}})", R"({N"a"{}{})", R"({T"a"{}{N"b"{}{}}})",
                                R"({N"a{}{}})", R"({T"a"{"x""1"}{}})", R"({N"a"{"x"}{}})"})
    {
        CwSValue text = CwSValue::String (invalid);
        EXPECT_FALSE (CwSValue::ConvertToType (ConvParseText, text, typeOf ("Tr"))) << invalid;
        EXPECT_EQ (takeMessages (), "Invalid tree value \"" + std::string (invalid) + '"');
    }
}

TEST (Tree, HasAnOrderOfItsOwn)
{
    // Each is less than the next; equal ones stand in one text.
    const char* const ordered[] {"",
                                 R"({T"b"{}{}})",
                                 R"({N"a"{}{}})",
                                 R"({N"A"{}{N"z"{}{}}})",
                                 R"({N"a"{}{}N"a"{}{}})",
                                 R"({N"a"{"x""1"}{}})",
                                 R"({N"a"{"x""2"}{}})",
                                 R"({N"b"{}{}})"};
    // The loops take references because the place in the array is the expected rank: the
    // difference of the two pointer comparisons is -1, 0 or 1. clamp reduces the result of Compare
    // to its sign.
    for (const auto& a : ordered)
        for (const auto& b : ordered)
            EXPECT_EQ (std::clamp (*treeOf (a).Compare (treeOf (b)), -1, 1), (&a > &b) - (&a < &b)) << a << b;
}

TEST (Tree, FindsWhatIsAskedFor)
{
    const CwSValue value =
        treeOf (R"({N"Item"{"id""5""Id2"""}{T"One"{}{}}N"list"{}{N"item"{"id""15"}{T"two"{}{}}}T"x"{}{}})");
    using T = CwSTree;
    struct Case
    {
        T::Criteria criteria;
        std::size_t found;
    };
    // Three nodes are on the top level, six with those below. Names, values and texts must match
    // whole unless a flag allows patterns or parts: "5" finds one id, as a part it finds "15" too.
    // An attribute without a value in the criteria asks for an empty value, so id finds none and
    // Id2 finds one.
    const Case cases[] {{{}, 3},
                        {{.flags = T::FindRecursive}, 6},
                        {{.element = "item", .flags = T::FindRecursive}, 2},
                        {{.element = "item", .flags = T::FindRecursive | T::FindCaseSensitive}, 1},
                        {{.element = "*", .flags = T::FindPatternElemName}, 3}, // text nodes have an empty name
                        {{.element = "i?em", .flags = T::FindPatternElemName}, 1},
                        {{.element = "I.*|li.*", .flags = T::FindPatternElemName | T::FindRegExpEcma}, 2},
                        {{.element = "ist", .flags = T::FindContainsElemName}, 1},
                        {{.attribute = "id", .value = "5", .flags = T::FindRecursive}, 1},
                        {{.attribute = "id", .value = "5", .flags = T::FindRecursive | T::FindContainsAttrVal}, 2},
                        {{.attribute = "id"}, 0},
                        {{.attribute = "Id2", .flags = T::FindCaseSensitive}, 1},
                        {{.text = "ONE"}, 1},
                        {{.text = "t*", .flags = T::FindPatternText | T::FindRecursive}, 1},
                        {{.text = "t", .flags = T::FindContainsText | T::FindRecursive}, 1}};
    for (const Case& each : cases)
    {
        const auto found = in (value).Find (0, each.criteria);
        ASSERT_TRUE (found) << &each - cases << takeMessages ();
        EXPECT_EQ (found->size (), each.found) << &each - cases;
    }

    struct Bounds
    {
        T::Criteria criteria;
        const char* message;
    };
    // A count below fewest or above most makes the whole search fail with a message. The last row
    // fails for its flags and not for a count.
    const Bounds bounds[] {{{.element = "no", .fewest = 1}, "Expecting at least one element, but found none."},
                           {{.element = "no", .fewest = 2}, "Expecting at least 2 elements, but found none."},
                           {{.element = "item", .fewest = 2}, "Expecting at least 2 elements, but found only one."},
                           {{.fewest = 4}, "Expecting at least 4 elements, but found only 3."},
                           {{.most = 1}, "Expecting not more than one element, but found 3."},
                           {{.element = "i*", .flags = T::FindPatternElemName | T::FindCaseSensitive},
                            "Missing the id of the required regexp parser."}};
    for (const Bounds& each : bounds)
    {
        EXPECT_FALSE (in (value).Find (0, each.criteria));
        EXPECT_EQ (takeMessages (), each.message);
    }
}

TEST (Tree, TellsWhatChanged)
{
    const CwSValue old = treeOf (R"({N"a"{"id""1""v""x"}{N"k"{}{}}N"gone"{"id""2"}{N"below"{}{}}})");
    const CwSValue now = treeOf (R"({N"a2"{"id""1""v""y"}{N"k"{}{}}N"new"{"id""3"}{N"b"{}{T"t"{}{}}}})");
    const auto changes = [&] (std::string_view id, const std::vector<std::string>& compare)
    {
        std::string text;
        // Pairs and new nodes come first, then those that are gone. Where a node has no partner
        // its handle is 0, whose name is empty. An empty entry in attributes stands for the
        // changed name, printed as ().
        for (const CwSTree::Delta& delta : in (now).GetDelta (in (old), id, compare, false))
        {
            const CwSTree& newer = in (now);
            const CwSTree& older = in (old);
            text += *older.GetNodeName (delta.oldNode) + '>' + *newer.GetNodeName (delta.newNode);
            for (const std::string& name : delta.attributes)
                text += '(' + name + ')';
            text += ' ';
        }
        return text;
    };
    EXPECT_EQ (changes ("id", {}), "a>a2() >new >b > gone> below> ");
    EXPECT_EQ (changes ("id", {"v", ""}), "a>a2(v)() >new >b > gone> below> ");
    // Without an id attribute the names decide, so a2 is new and a is gone, and the k below them
    // counts as new and as gone too.
    EXPECT_EQ (changes ("", {}), ">a2 >k >new >b > a> k> gone> below> ");
    EXPECT_TRUE (in (now).GetDelta (in (now), "", {}, true).empty ());

    // Siblings of one name, as in a JSON array, correspond in their order.
    const CwSValue twins = treeOf (R"({N"e"{"v""1"}{}T"t"{}{}N"E"{"v""2"}{}T"u"{}{}})");
    const CwSValue changed = treeOf (R"({N"e"{"v""1"}{}N"E"{"v""3"}{}N"e"{"v""3"}{}})");
    EXPECT_TRUE (in (twins).GetDelta (in (twins), "", {}, false).empty ());
    // Namesakes pair up in turn, without regard to case: the first e is unchanged, the second
    // differs from E in v, the third is new, and both texts are gone, which makes four.
    EXPECT_EQ (in (changed).GetDelta (in (twins), "", std::vector<std::string> {"v"}, false).size (), 4u);
}

TEST (Tree, GrowsAlongPaths)
{
    using Type = CwSTree::PathType;
    struct Case
    {
        Type type;
        const char *path, *nodes;
    };
    // The first node of a path may cover more than one part: the drive with its backslash, or
    // server and share. An empty part becomes a node named by a space, and a backslash before a
    // bar keeps the bar within the name.
    const Case cases[] {{Type::File, "C:\\a\\b.txt", "C:\\/a/b.txt"},
                        {Type::File, "\\\\srv\\share\\a\\", "\\\\srv\\share/a"},
                        {Type::Registry, "\\\\pc\\HKLM\\Software", "\\\\pc/HKLM/Software"},
                        {Type::Registry, "HKLM\\\\x", "HKLM/ /x"},
                        {Type::List, "a\\|b|c", "a|b/c"}};
    for (const Case& each : cases)
    {
        CwSTree tree;
        // The last argument true means to look only, so an empty tree gives no nodes; with false
        // the missing ones are made.
        EXPECT_TRUE (tree.InsertPath (each.path, each.type, 0, nullptr, nullptr, true)->empty ());
        const auto nodes = tree.InsertPath (each.path, each.type, 0, nullptr, nullptr, false);
        std::string names;
        for (const Handle node : *nodes)
            names += (names.empty () ? "" : "/") + *tree.GetNodeName (node);
        EXPECT_EQ (names, each.nodes);
        // The same path again leads to the same nodes instead of new ones beside them.
        EXPECT_EQ (tree.InsertPath (each.path, each.type, 0, nullptr, nullptr, false), nodes);
    }
}

TEST (Tree, HoldsAMillionNodes)
{
    constexpr int count = 1'000'000;
    std::mt19937 random (7);
    CwSTree tree;
    std::vector<Handle> nodes;
    // Parents are picked among the nodes made before, so a parent has a lower index than its
    // children; the first node goes to the top level.
    for (int i = 0; i < count; ++i)
        nodes.push_back (*tree.InsertNode ("node " + std::to_string (i % 1000), std::nullopt,
                                           i ? nodes[random () % nodes.size ()] : 0));
    EXPECT_TRUE (tree.SetAttrRecursive (0, "a", "1"));
    EXPECT_EQ (tree.Find (0, {.attribute = "a", .value = "1", .flags = CwSTree::FindRecursive})->size (), count);
    EXPECT_TRUE (tree.Sort (0, CwSTree::SortAscending | CwSTree::SortRecursive));
    CwSTree copy;
    EXPECT_TRUE (copy.CopyFrom (tree));
    EXPECT_EQ (copy.CompareTo (tree), 0);

    // Half of them go, children with their parents; the others are as before.
    for (int i = count - 1; i > 0; i -= 2)
        EXPECT_EQ (tree.DeleteNode (tree.IsValidNode (nodes[i]) ? nodes[i] : 0), true);
    // Nodes with an even index are gone too if an ancestor was deleted, so validity is asked
    // before the name is read.
    for (int i = 0; i < count; ++i)
        if (tree.IsValidNode (nodes[i]) && *tree.GetNodeName (nodes[i]) != "node " + std::to_string (i % 1000))
            FAIL () << i;
}

// Children that are looked up one by one, while others come and go.
TEST (Tree, FindsOneChildOfMany)
{
    std::mt19937 random (5);
    CwSTree tree;
    const Handle parent = *tree.InsertNode ("a", std::nullopt);
    // The model: handles and names in the order in which the tree must hold them.
    std::vector<std::pair<Handle, std::string>> children;
    // Asks for one child in three ways: by its place, counted from 1; by its name, which leads to
    // the first namesake; and by its name for the text in it, which works just if no other child
    // has that name. Case does not count in names.
    const auto check = [&] (std::size_t i)
    {
        const std::string& name = children[i].second;
        const auto isNamesake = [&] (const auto& child) { return CuStrIEqual (child.second, name); };
        const auto first = std::ranges::find_if (children, isNamesake);
        const CwSValue position = CwSValue::Integer (static_cast<std::int64_t> (i + 1));
        EXPECT_EQ (tree.JsonFindNode (position, 0, parent, 0), children[i].first);
        EXPECT_EQ (tree.InsertPath (name, CwSTree::PathType::List, parent, nullptr, nullptr, true)->at (0),
                   first->first);
        EXPECT_EQ (tree.GetTextAttr (parent, name, "").has_value (),
                   std::ranges::count_if (children, isNamesake) == 1);
    };
    for (int step = 0; step < 10'000 && !HasFailure (); ++step)
    {
        // One more than the last index is possible and means inserting at the end, which is what
        // happens while there are no children.
        const std::size_t i = random () % (children.size () + 1);
        const std::string name = (random () % 2 ? "n" : "N") + std::to_string (random () % 2000);
        const unsigned action = random () % 8;
        // The new child goes behind the one before place i; for i = 0 there is none, and the 2
        // puts it in front.
        if (i == children.size () || action < 3)
            children.emplace (children.begin () + i,
                              *tree.InsertNode (name, {}, parent, i ? children[i - 1].first : 2), name);
        else if (action == 3)
            EXPECT_TRUE (tree.SetNodeName (children[i].first, children[i].second = name));
        else if (action == 4)
        {
            EXPECT_TRUE (tree.DeleteNode (children[i].first));
            children.erase (children.begin () + i);
        }
        else
            check (i);
        EXPECT_EQ (tree.CountSiblings (*tree.GetFirstChild (parent)), children.size ());
    }
    // JsonOptional makes a missing child give 0. What the refused lookups of namesakes reported is
    // thrown away afterwards.
    EXPECT_EQ (tree.JsonFindNode (CwSValue::String ("none"), CwSTree::JsonOptional, parent, 0), 0);
    takeMessages ();
}

// Attributes that are set and looked up one by one, while texts move in memory and the element's place gets a new
// owner.
TEST (Tree, FindsOneAttributeOfMany)
{
    std::mt19937 random (3);
    CwSTree tree;
    Handle node = *tree.InsertNode ("a", std::nullopt);
    std::map<std::string, std::string> known;
    for (int step = 0; step < 50'000 && !HasFailure (); ++step)
    {
        // With just 300 numbers an attribute is often set anew, with a text of another length.
        // Names are set with n or N but looked up with n, so case must not count.
        const std::string number = std::to_string (random () % 300), value (random () % 100, 'v');
        if (step % 10'000 == 9'999)
        {
            // The new element must not inherit attributes from the deleted one, therefore the
            // model starts empty as well.
            EXPECT_TRUE (tree.DeleteNode (node));
            node = *tree.InsertNode ("a", std::nullopt);
            known.clear ();
        }
        else if (random () % 2)
            EXPECT_TRUE (tree.SetAttr (node, (step % 2 ? "n" : "N") + number, known[number] = value));
        else
            EXPECT_EQ (tree.GetAttr (node, "n" + number), known.contains (number) ? known[number] : "");
    }
    CwSTree copy;
    EXPECT_TRUE (copy.CopyFrom (tree));
    EXPECT_EQ (copy.CompareTo (tree), 0);
}

// One below the other: nothing may depend on the stack.
TEST (Tree, IsAsDeepAsYouLike)
{
    constexpr int depth = 1'000'000;
    CwSValue value = treeOf ("");
    Handle last = 0;
    // Each node becomes the child of the one before; the first goes to the top level, as last is
    // still 0.
    for (int i = 0; i < depth; ++i)
        last = *in (value).InsertNode ("n", std::nullopt, last);
    CwSValue copy = treeOf (textOf (value));
    EXPECT_EQ (value.Compare (copy), 0);
    EXPECT_TRUE (in (copy).CopyFrom (in (value)));
    EXPECT_TRUE (in (copy).Sort (0, CwSTree::SortRecursive));
    EXPECT_TRUE (in (copy).SetAttrRecursive (0, "a", "b"));
    EXPECT_TRUE (in (copy).GetDelta (in (value), "", {}, false).empty ());
    EXPECT_EQ (in (copy).Find (0, {.element = "n", .flags = CwSTree::FindRecursive})->size (), depth);
    // An outer element takes nine characters: three for the opening tag, four for the closing one
    // and a line break after each. The innermost takes five, and no break ends the whole. So 9 *
    // (depth - 1) + 5 gives depth * 9 - 4.
    EXPECT_EQ (in (value).PlainString (0, 0, CwSTree::Format::Xml)->size (), depth * 9 - 4);
    // Writing JSON has a limit on depth and reports it, unlike the calls above, which go all the
    // way down.
    EXPECT_FALSE (in (value).JsonFormat (0));
    EXPECT_EQ (takeMessages (), "The values are nested too deeply.");
    EXPECT_TRUE (in (value).DeleteNode (in (value).GetRoot ()));
}

// A script that keeps changing a tree must not fill the memory.
TEST (Tree, GivesUnusedTextsBack)
{
    CwSTree tree;
    const Handle node = *tree.InsertNode ("a", std::nullopt), text = *tree.InsertNode (std::nullopt, "", node);
    const std::string large (100'000, 'x');
    // Each round replaces two texts of 100,000 characters; unless their space is used again, the
    // memory grows with the number of rounds.
    for (int i = 0; i < 100'000; ++i) // 20 GB in all
        if (!tree.SetNodeText (text, large) || !tree.SetAttr (node, "b", large))
            FAIL ();
    EXPECT_EQ (tree.GetNodeText (text), large);
    EXPECT_EQ (tree.GetAttr (node, "b"), large);
    EXPECT_EQ (tree.GetNodeName (node), "a");
}

// A failure names the element.
TEST (TreeMethods, WorkOnEntries)
{
    struct Case
    {
        CwSFunction* method;
        std::vector<Argument> arguments; // behind the node "item"
        // A null message means that success is expected; after is the tree that must be there in
        // both cases, unchanged where the call fails.
        const char *message, *after;
    };
    const char* const before = R"({N"config"{}{N"x"{}{}N"item"{}{N"Key"{}{T"v"{}{}}N"two"{}{}N"two"{}{}}}})";
    // SetChildText puts the text in the place of the three children. SetTextAttr finds Key by
    // "KEY", keeps its spelling and turns its text from v into w.
    const Case cases[] {
        {Func_Tree_GetTextAttr, {"none"}, "Could not find the node \"none\".", before},
        {Func_Tree_GetTextAttr, {"two"}, "Found multiple nodes named \"two\".", before},
        {Func_Tree_GetChildText, {}, "The node \"item\" has a named node as subnode, not a text node.", before},
        {Func_Tree_SetChildText, {"t"}, nullptr, R"({N"config"{}{N"x"{}{}N"item"{}{T"t"{}{}}}})"},
        {Func_Tree_SetTextAttr,
         {"KEY", "w"},
         nullptr,
         R"({N"config"{}{N"x"{}{}N"item"{}{N"Key"{}{T"w"{}{}}N"two"{}{}N"two"{}{}}}})"}};
    for (const Case& each : cases)
    {
        CwSValue receiver = treeOf (before);
        // Goes to the second child of config, which is why the failures speak of the 2. element.
        const Handle item = *in (receiver).GetNextSibling (*in (receiver).GetFirstChild (in (receiver).GetRoot ()));
        std::vector<Argument> arguments {item};
        arguments.insert (arguments.end (), each.arguments.begin (), each.arguments.end ());
        const std::string result = callMethod (each.method, receiver, arguments);
        EXPECT_TRUE (!each.message ||
                     result == "In the 2. element of <config> -> at element <item>:\n" + std::string (each.message))
            << result;
        EXPECT_EQ (textOf (receiver), each.after);
    }
}
}
