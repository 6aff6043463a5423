// The part of a cabinet's descriptor that depends on its kind.
#include "archive/CuArcIO.h"
#include "archive/CwQtkPayload.h"
#include "base/CuListText.h"
#include "files/CuFileInfo.h"

namespace
{
using namespace CwQtk;

void readEntry (Payload& payload, DialogSection::Entry& entry)
{
    constexpr std::size_t numbersSize = 58;
    std::ranges::generate (entry.lists, [&] { return CuSplit (payload.Text (), '|'); });
    std::generate_n (entry.texts.begin (), 3, [&] { return payload.Text (); });
    entry.numbers = payload.GetBytes (numbersSize);
    entry.texts.back () = payload.Text ();
    std::array<std::string, 3> unused;
    payload.Texts (unused);
}

void readDialog (Payload& payload, DialogSection& section)
{
    payload.TextLists (section.texts);
    section.number = payload.Word ();
    payload.List (section.pairs, payload.Word (), [&] (auto& pair) { payload.Texts (pair); });
    payload.List (section.items, payload.Word (),
                  [&] (DialogSection::Item& item)
                  {
                      item.name = payload.Text ();
                      payload.Words (item.numbers);
                      payload.TextLists (item.texts);
                      item.icon = payload.Icon ();
                      payload.List (item.links, payload.Word (),
                                    [&] (DialogSection::Item::Link& link)
                                    {
                                        payload.Words (link.numbers);
                                        link.item = payload.Text ();
                                    });
                  });
    payload.List (section.entries, payload.Word (),
                  [&] (DialogSection::ItemEntries& entries)
                  {
                      entries.item = payload.Text ();
                      while (payload.Get<std::uint8_t> () != 1 && payload.Ok ())
                          readEntry (payload, entries.entries.emplace_back ());
                  });
}

bool haveItems (const DialogSection& section)
{
    std::vector<std::string_view> known;
    for (const DialogSection::Item& item : section.items)
        known.push_back (item.name);
    std::ranges::sort (known, CuNameLess ());
    return std::ranges::all_of (section.items,
                                [&] (const DialogSection::Item& item)
                                {
                                    return std::ranges::all_of (
                                        item.links, [&] (const DialogSection::Item::Link& link)
                                        { return std::ranges::binary_search (known, link.item, CuNameLess ()); });
                                });
}

// False for a type that nobody knows.
bool readFunction (Payload& payload, const ReadOptions& options, FunctionSection& section)
{
    section.title = payload.TextList ();
    std::generate_n (section.texts.begin (), 3, [&] { return payload.Text (); });
    payload.TextLists (section.descriptions);
    std::ranges::generate (section.flags, [&] { return payload.Get<std::uint8_t> () == 1; });
    std::generate_n (section.texts.begin () + 3, 2, [&] { return payload.Text (); });
    payload.Numbers (section.numbers);
    bool areTypesKnown = true;
    payload.List (section.parameters, payload.Number (),
                  [&] (FunctionSection::Parameter& parameter)
                  {
                      parameter.name = payload.Text ();
                      payload.TextLists (parameter.texts);
                      parameter.number = payload.Word ();
                      payload.Numbers (parameter.numbers);
                      parameter.typeCode = payload.Text ();
                      parameter.flags = payload.Number ();
                      areTypesKnown = areTypesKnown && (!payload.Ok () || !options.isTypeCode ||
                                                        options.isTypeCode (parameter.typeCode));
                  });
    return areTypesKnown;
}

void readDeployment (Payload& payload, std::uint16_t version, DeploymentSection& section)
{
    section.number = payload.Number ();
    section.text = payload.TextOrBlock ();
    if (version >= 15)
        section.data = payload.Block ();
    payload.List (section.packages, payload.Number (),
                  [&] (DeploymentSection::Package& package)
                  {
                      std::generate_n (package.texts.begin (), 4, [&] { return payload.Text (); });
                      payload.Numbers (package.numbers);
                      std::generate_n (package.texts.begin () + 4, 2, [&] { return payload.Text (); });
                      payload.List (package.pairs, payload.Number (), [&] (auto& pair) { payload.Texts (pair); });
                      payload.List (package.names, payload.Number (),
                                    [&] (std::string& name) { name = payload.Text (); });
                      payload.List (package.numbered, payload.Number (),
                                    [&] (auto& record)
                                    {
                                        record.first = payload.Text ();
                                        record.second = payload.Number ();
                                    });
                  });
    payload.List (section.rules, payload.Number (),
                  [&] (DeploymentSection::Rule& rule)
                  {
                      std::generate_n (rule.texts.begin (), 4, [&] { return payload.Text (); });
                      rule.number = payload.Number ();
                      std::generate_n (rule.texts.begin () + 4, 5, [&] { return payload.Text (); });
                  });
    section.rest = payload.GetBytes (payload.Left ());
}
}

bool CwQtk::ReadSection (Payload& payload, const CuArcIO& io, const ReadOptions& options, Descriptor& descriptor)
{
    struct Versions
    {
        Kind kind;
        std::uint16_t minimum, maximum;
        int messageId;
    };
    static constexpr Versions known[] = {
        {Kind::Dialog, 1, 1, 14816}, {Kind::Function, 10, 10, 14818}, {Kind::Deployment, 14, 17, 14819}};
    const auto versions = std::ranges::find (known, options.kind, &Versions::kind);
    if (versions == std::end (known))
        return true;
    const std::uint16_t version = payload.Word ();
    if (payload.Ok () && !CuStuff::CheckFileVersion (io.CurrentName (), version, versions->minimum, versions->maximum,
                                                     versions->messageId))
        return false;

    switch (options.kind)
    {
    case Kind::Dialog:
    {
        auto& section = descriptor.section.emplace<DialogSection> ();
        readDialog (payload, section);
        return !payload.Ok () || haveItems (section) || io.ReportCorrupt (14817);
    }
    case Kind::Function: return readFunction (payload, options, descriptor.section.emplace<FunctionSection> ());
    default: readDeployment (payload, version, descriptor.section.emplace<DeploymentSection> ()); return true;
    }
}
