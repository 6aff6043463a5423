#include "archive/CwQtkPayload.h"

#include "base/CuListText.h"

namespace
{
using CwQtk::Properties;

// Names and values in turn.
Properties splitProperties (std::string_view text)
{
    Properties properties;
    if (text.empty ())
        return properties;
    const auto items = CuSplitEscaped (text, '|', '\\');
    for (std::size_t i = 0; i < items.size (); i += 2)
        properties.push_back ({items[i], i + 1 < items.size () ? items[i + 1] : ""});
    return properties;
}
}

CwQtk::LanguageTexts CwQtk::Payload::TextList ()
{
    constexpr std::size_t codeLength = 2, startLength = 3;
    const std::uint32_t length = format_ < 13 ? Word () : Number ();
    if (length == 0)
        return {{.code = "EN"}};
    CuByteReader bytes (GetBytes (length));
    LanguageTexts texts;
    while (Ok () && bytes.Left () > 0)
    {
        const std::string text = CuArcFormat::ReadText (bytes, format_ < 15 ? 1 : CuArcFormat::LastVersion);
        if (text.empty ())
            break;
        if (text.size () < startLength)
            bytes.Fail ();
        else
            texts.push_back ({text.substr (0, codeLength), text[codeLength], text.substr (startLength)});
    }
    if (!bytes.Ok ())
        Fail ();
    return texts;
}

void CwQtk::ReadCommonPart (Payload& payload, Descriptor& descriptor)
{
    if (payload.Format () >= 12)
    {
        std::array<std::string, 8> unused;
        payload.GetBytes (16);
        payload.Texts (unused);
    }
    descriptor.text = payload.Text ();
    payload.List (descriptor.values, payload.Word (), [&] (std::uint32_t& value) { value = payload.Number (); });
    for (std::string* text : {&descriptor.guid, &descriptor.company, &descriptor.author, &descriptor.languages})
        *text = payload.Text ();
    for (std::uint32_t* number : {&descriptor.version, &descriptor.build, &descriptor.configVersion})
        *number = payload.Number ();
    for (LanguageTexts* texts :
         {&descriptor.category, &descriptor.title, &descriptor.description, &descriptor.comment})
        *texts = payload.TextList ();
    payload.List (descriptor.parts, payload.Word (),
                  [&] (Part& part)
                  {
                      part.id = payload.Word ();
                      part.name = payload.Text ();
                      part.flags = payload.Word ();
                  });
    std::ranges::generate (descriptor.data, [&] { return payload.TextOrBlock (); });
    payload.GetBytes (payload.Word ());
    descriptor.icon = payload.Icon ();
    payload.List (descriptor.embeddedFiles, payload.Word (),
                  [&] (EmbeddedFile& file)
                  {
                      file.name = payload.Text ();
                      file.content = payload.TextOrBlock ();
                  });
    payload.List (descriptor.numberedTexts, payload.Word (),
                  [&] (auto& record)
                  {
                      record.first = payload.Word ();
                      record.second = payload.Text ();
                  });
    payload.List (descriptor.textRecords, payload.Word (),
                  [&] (auto& record)
                  {
                      payload.Texts (record.first);
                      record.second = payload.Word ();
                  });
    if (payload.Format () < 14)
        return;
    payload.List (descriptor.sections, payload.Number (),
                  [&] (PropertySection& section)
                  {
                      section.name = payload.WideText ();
                      section.properties = splitProperties (payload.WideText ());
                      payload.List (section.sets, payload.Number (),
                                    [&] (Properties& set) { set = splitProperties (payload.WideText ()); });
                  });
}
