#include "archive/CwQtk.h"

#include "archive/cabinetWriter.h"
#include "report/CuMsgSink.h"

#include <gmock/gmock.h>

using namespace makers;

namespace
{
const std::string File = "C:\\c.qtk";

std::string messages ()
{
    return CuThreadContext::Get ().details.Detach ();
}

std::string readError (const Cabinet& cabinet, const ReadOptions& options = {})
{
    EXPECT_TRUE (write (File, cabinet));
    CuMsgSink::ClearError ();
    return ReadCabinet (File, options) ? "" : std::to_string (CuThreadContext::Get ().messageId) + ' ' + messages ();
}
}

TEST (Cabinet, tellsWhatItIsInEveryFormat)
{
    for (std::uint16_t format = 11; format <= 15; ++format)
    {
        ASSERT_TRUE (write (File, {.format = format}));
        const auto cabinet = ReadCabinet ("C:\\c"); // gets its extension
        ASSERT_TRUE (cabinet) << format << messages ();
        EXPECT_EQ (cabinet->file, File);
        EXPECT_EQ (cabinet->identity[0], 100u);
        EXPECT_EQ (cabinet->identity[1], format < 12 ? CuCrc32 (0, "c:\\source") : 101u);
        EXPECT_EQ (cabinet->guid + cabinet->company + cabinet->author + cabinet->languages,
                   "{guid}CompanyAuthorDE|EN");
        EXPECT_EQ (cabinet->version * 100 + cabinet->build * 10 + cabinet->configVersion, 789u);
        EXPECT_EQ (cabinet->values, (std::vector<std::uint32_t> {21, 22}));
        EXPECT_TRUE (cabinet->Can (Action::InstallMachine) && cabinet->Can (Action::InstallUser));
        EXPECT_FALSE (cabinet->Can (Action::UninstallMachine) || cabinet->Can (Action::UninstallUser));
        EXPECT_TRUE (cabinet->IsPropertyYes ("SILENT"));
        EXPECT_EQ (cabinet->icon, "icon");
        EXPECT_EQ (cabinet->embeddedFiles[1].content, "Echo  Hällo\r\n");
        ASSERT_EQ (cabinet->sections.size (), format < 14 ? 0u : 1u);
        if (format >= 14)
        {
            const auto& properties = cabinet->sections[0].properties;
            ASSERT_EQ (properties.size (), 2u);
            EXPECT_EQ (properties[0].value, "Wert|e");
            EXPECT_EQ (cabinet->sections[0].sets.size (), 2u);
        }

        EXPECT_EQ (PickLanguageTextById (cabinet->title, 0x407).text, "Titel");
        EXPECT_EQ (PickLanguageText (cabinet->category, "fr").text, "Tools");
        EXPECT_EQ (PickLanguageText (cabinet->category, "fr").letter, 'B');
        EXPECT_EQ (PickLanguageText (cabinet->category, "fr", true).text, "");
        EXPECT_EQ (PickLanguageText (cabinet->comment, "DE").text, "Remarque");
        ASSERT_EQ (cabinet->description.size (), 1u);
        EXPECT_EQ (PickLanguageText (cabinet->description, "DE").code, "EN");
    }
}

TEST (Cabinet, hasASectionOfItsKind)
{
    for (const std::uint16_t format : {12, 13, 15})
    {
        ASSERT_TRUE (write (File, {.format = format, .kind = Kind::Dialog, .section = dialogSection (format)}));
        Override::Item item {.name = "first"};
        item.texts[1].Set ("7", "Punkt");
        const Override texts {.guid = "{GUID}", .items = {item}};
        const auto dialog = ReadCabinet (File, {.kind = Kind::Dialog, .overrides = {&texts, 1}});
        ASSERT_TRUE (dialog) << messages ();
        const auto& section = std::get<DialogSection> (dialog->section);
        EXPECT_EQ (section.entries[0].entries[0].lists[0].size (), 2u);
        EXPECT_EQ (section.entries[0].entries[0].texts[3], "last");
        EXPECT_EQ (PickLanguageText (section.items[0].texts[1], "DE").text, "Punkt");
        EXPECT_EQ (PickLanguageText (section.items[0].texts[2], "DE").text, "Item");

        ASSERT_TRUE (write (File, {.format = format, .kind = Kind::Function, .section = functionSection (format)}));
        const auto function = ReadCabinet (File, {.kind = Kind::Function});
        ASSERT_TRUE (function) << messages ();
        const auto& parameter = std::get<FunctionSection> (function->section).parameters.at (0);
        EXPECT_EQ (parameter.typeCode, "LiS");
        EXPECT_TRUE (parameter.flags & FunctionSection::Parameter::Third);
        EXPECT_FALSE (ReadCabinet (File, {.kind = Kind::Function, .isTypeCode = [] (auto) { return false; }}));

        for (const std::uint16_t version : {14, 17})
        {
            ASSERT_TRUE (write (
                File, {.format = format, .kind = Kind::Deployment, .section = deploymentSection (format, version)}));
            const auto deployment = ReadCabinet (File, {.kind = Kind::Deployment});
            ASSERT_TRUE (deployment) << messages ();
            const auto& deployed = std::get<DeploymentSection> (deployment->section);
            EXPECT_EQ (deployed.data, version < 15 ? "" : "data");
            EXPECT_EQ (deployed.packages.at (0).numbered.at (0).second, 5u);
            EXPECT_EQ (deployed.rules.at (0).texts[8], "9");
            EXPECT_EQ (deployed.rest, "further lists");
        }
    }
}

TEST (Cabinet, givesItsFilesOnlyToThoseWhoNeedThem)
{
    ASSERT_TRUE (write (File, {}));
    constexpr std::size_t withoutFiles = 2, withFiles = 0;
    ASSERT_TRUE (ReadCabinet (File));
    ASSERT_TRUE (ReadCabinet (File, {.directory = "C:\\out", .parts = {&withoutFiles, 1}}));
    EXPECT_FALSE (platform::fileInfo ({"C:\\out"}));
    ASSERT_TRUE (ReadCabinet (File, {.directory = "C:\\out", .parts = {&withFiles, 1}})) << messages ();
    EXPECT_EQ (platform::readFile ({"C:\\out\\Files\\tool.txt"}), "Files\\tool.txt");
    EXPECT_FALSE (platform::fileInfo ({"C:\\out\\Other"}));
}

TEST (Cabinet, isRefusedWhenItDoesNotFit)
{
    const struct
    {
        std::string_view id;
        Cabinet cabinet;
        Kind kind = Kind::Component;
    } cases[] = {
        {"14805", {.type = 1}},
        {"14805", {.isDescribed = false}},
        {"14807", {.format = 16}},
        {"14815", {.kind = Kind::Function, .section = functionSection (15)}, Kind::Dialog},
        {"14817", {.kind = Kind::Dialog, .section = dialogSection (15, "Second")}, Kind::Dialog},
        {"14818", {.kind = Kind::Function, .section = "\x0B\0"s}, Kind::Function},
        {"14830", {.section = "more"}},
        {"14830", {.kind = Kind::Function, .section = functionSection (15).substr (0, 40)}, Kind::Function},
        {"14831", {.checksum = 1}},
        {"14831", {.script = "Echo Hallo"}},
        {"", {.script = "echo\tHäl lo\n"}},
    };
    for (const auto& [id, cabinet, kind] : cases)
        EXPECT_EQ (readError (cabinet, {.kind = kind}).substr (0, 5), id);
}
