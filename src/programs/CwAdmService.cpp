#include "programs/CwAdmService.h"

#include "base/CuBlowFish.h"
#include "base/CuCrc.h"
#include "base/CuFail.h"
#include "base/CuMemFmt.h"
#include "files/CuDrive.h"
#include "files/CuDriveCopy.h"
#include "files/CuDriveTree.h"
#include "files/CuFileInfo.h"
#include "files/CuTempName.h"
#include "platform/programs/pipe.h"
#include "settings/CuSettings.h"
#include "system/CuIdentity.h"
#include "system/CuSystemDirs.h"
#include "text/CuSplitPath.h"

#include <algorithm>

namespace
{
using namespace CwAdmService;

constexpr std::string_view PipeName = "WmMvnAdmSvc", ProgramName = "Velantis";
constexpr std::uint32_t FrameVersion = 1;
constexpr std::uint32_t OneAttempt = 250; // an idle service turns to its client long before

constexpr CuText ReceiveError {"Ein interner Fehler ist beim Empfangen der Rückgabewerte aufgetreten.",
                               "An internal error occurred."};
constexpr CuText UnknownVersion {"Der Dienst hat Werte einer unbekannten oder veralteten Version zurückgegeben.",
                                 "The service has returned values of an unknown or expired version."};

std::optional<platform::PipeStream> connect (std::string_view machine, std::optional<std::uint32_t> timeout)
{
    if (!platform::isThisComputer (machine))
        return platform::fail (platform::error::badNetworkPath), std::nullopt;
    const auto account = CuStuff::GetConfigValue ("ServiceAccount", CuStuff::ConfigMachine | CuStuff::ConfigVerbatim);
    return platform::openServicePipe (PipeName, account.value_or (""), timeout);
}

Outcome reportBreak (std::string_view machine)
{
    const CuSysError error ("");
    switch (error.code)
    {
    case platform::error::fileNotFound:
    case platform::error::badNetworkPath:
        if (machine.empty ())
            CuFail (15302, {"Der Dienst ist auf dem lokalen Rechner momentan nicht verfügbar.",
                            "The service is currently unavailable on the local machine."});
        else
            CuFail (15301,
                    {"Der Dienst ist auf dem Rechner \"[*]\" momentan nicht verfügbar.",
                     "The service is currently unavailable on machine \"[*]\"."},
                    machine);
        return Outcome::Unavailable;
    case platform::error::pipeBusy:
        CuFail (15303, {"Der Dienst ist momentan ausgelastet und konnte nicht rechtzeitig antworten.",
                        "The service is currently busy and could not respond in time."});
        return Outcome::Busy;
    default:
        CuFail (15304,
                {"Bei der Kommunikation mit dem Dienst ist ein Fehler aufgetreten: [*]",
                 "An error occurred during communication with the service: [*]"},
                error);
        return Outcome::Failed;
    }
}

Outcome badAnswer ()
{
    CuFail (0, ReceiveError);
    return Outcome::BadData;
}

// The service expects a NUL behind each question.
std::string frameOf (Request type, std::string question, const CuBlowFish& cipher)
{
    question += '\0';
    const std::string enciphered = cipher.Pack (question, CuEnvelope::With);
    CuByteWriter frame;
    for (const std::size_t number :
         {std::size_t {FrameVersion}, static_cast<std::size_t> (type), question.size (), enciphered.size ()})
        frame.Put (static_cast<std::uint32_t> (number));
    frame.Put (CuCrc32 (0, frame.Data ()));
    frame.PutBytes (enciphered);
    frame.Put (CuCrc32 (0, enciphered));
    return std::move (frame.Data ());
}

Outcome receive (platform::PipeStream& stream, const CuBlowFish& cipher, std::string& answer,
                 std::string_view machine)
{
    constexpr std::size_t numberSize = 4, lengthsSize = 2 * numberSize;
    const std::string version = stream.read (numberSize);
    if (version.size () < numberSize)
        return reportBreak (machine);
    if (!CuStuff::CheckFileVersion ({}, CuByteReader (version).Get<std::uint32_t> (), FrameVersion, FrameVersion,
                                    15329))
    {
        CuFail (15314, UnknownVersion);
        return Outcome::Failed;
    }
    const std::string header = stream.read (lengthsSize + numberSize);
    if (header.size () < lengthsSize + numberSize)
        return reportBreak (machine);
    CuByteReader numbers (header);
    const auto packedLength = numbers.Get<std::uint32_t> (), plainLength = numbers.Get<std::uint32_t> ();
    if (numbers.Get<std::uint32_t> () != CuCrc32 (0, std::string_view (header).substr (0, lengthsSize)))
        return badAnswer ();
    if (plainLength == 0)
        return Outcome::Done;

    const std::string payload = stream.read (packedLength);
    const std::string checksum = payload.size () == packedLength ? stream.read (numberSize) : "";
    if (checksum.size () < numberSize)
        return reportBreak (machine);
    if (CuByteReader (checksum).Get<std::uint32_t> () != CuCrc32 (0, payload))
        return badAnswer ();
    auto plain = cipher.Unpack (payload, CuEnvelope::With);
    if (!plain || plain->size () < plainLength)
        return badAnswer ();
    plain->resize (plainLength);
    answer = std::move (*plain);
    return Outcome::Done;
}

// Older services answer with plain fields, newer ones with typed items. After the first that is not there all are
// empty.
class Answer
{
public:
    struct Ids
    {
        int version, unknownVersion;
    };

    // The version before says that the fields are plain.
    Answer (std::string_view data, std::uint16_t typedVersion, const Ids& ids) : id_ (ids.version), plain_ (data)
    {
        const auto version = plain_.Get<std::uint16_t> ();
        if (plain_.Ok () && !CuStuff::CheckFileVersion ({}, version, typedVersion - 1, typedVersion, ids.version))
        {
            isGood_ = CuFail (ids.unknownVersion, UnknownVersion);
            return;
        }
        isTyped_ = version == typedVersion;
        if (isTyped_)
            Attach (data.substr (sizeof version));
    }

    // Without a version in front.
    Answer (std::string_view data, int id) : id_ (id), isTyped_ (true), plain_ ({}) { Attach (data); }

    std::uint16_t Word ()
    {
        return Get (&CuMemFmt::GetU16, [this] { return plain_.Get<std::uint16_t> (); });
    }
    std::uint32_t Number ()
    {
        return Get (&CuMemFmt::GetU32, [this] { return plain_.Get<std::uint32_t> (); });
    }
    std::string Text ()
    {
        return Get (&CuMemFmt::GetStr, [this] { return std::string (plain_.GetText ()); });
    }
    bool Bool ()
    {
        return Get (&CuMemFmt::GetBool, [this] { return plain_.Get<std::uint16_t> () != 0; });
    }

    // Reports what was wrong.
    bool IsGood ()
    {
        if (isGood_ && !plain_.Ok ())
            isGood_ = CuFail (0, ReceiveError);
        return isGood_;
    }

private:
    void Attach (std::string_view data)
    {
        std::uint32_t version = 0;
        isGood_ = typed_.AttachCopy (id_, data) && typed_.OpenChunk (id_, {}, 1, 1, version);
    }

    template <class Value, class ReadPlain>
    Value Get (bool (CuMemFmt::*readTyped) (int, Value&), ReadPlain readPlain)
    {
        if (isGood_ && !isTyped_)
            return readPlain ();
        Value value {};
        isGood_ = isGood_ && (typed_.*readTyped) (id_, value);
        return isGood_ ? value : Value {};
    }

    int id_;
    bool isGood_ = true, isTyped_ = false;
    CuByteReader plain_;
    CuMemFmt typed_;
};

// The service may not see a file where this program finds it: on a network drive, or behind a letter of the user's own.
class CommandFile
{
public:
    ~CommandFile ()
    {
        const CuMsgSuppress quiet;
        if (!directory_.empty ())
            CuDrive::DeleteTree (directory_);
    }

    bool Prepare (std::string_view file)
    {
        path = file;
        if (CuStuff::SplitPathFile (path).drive.empty ())
        {
            const std::string current = CuStuff::GetCurrentDirectory ();
            if (current.empty ())
                return CuFail (15327,
                               {"Das aktuelle Verzeichnis konnte nicht ermittelt werden: [*]",
                                "Could not determine the current directory: [*]"},
                               CuSysError ("GetCurrentDirectory"));
            path = CuFormat ("[*][*]", current, CuPathPiece {file});
        }
        if (!CuDrive::FileExists (path))
            return CuFail (
                15326, {"Die Kommando-Datei \"[*]\" existiert nicht.", "Command file \"[*]\" does not exist."}, path);
        mapping = CwDriveMapping::Of (path);
        if (mapping.kind == CwDriveMapping::Kind::None && !path.starts_with ("\\\\"))
            return true;
        using namespace CuTempName;
        directory_ = CuPath::MakeTempName (InTempDir | Create | Directory);
        copy = CuFormat ("[*][*]", directory_, CuPathPiece {CuStuff::SplitPathFile (path).name});
        return CuDrive::CopyFile (path, copy);
    }

    std::string path, copy;
    CwDriveMapping mapping;

private:
    std::string directory_;
};

std::string callQuestion (const Call& call, std::string_view machine)
{
    CwDriveMask drives = call.drives;
    const std::string directory = machine.empty () ? CuStuff::GetCurrentDirectory () : "";
    drives.AddPath (directory);

    CuByteWriter question;
    question.Put (std::uint16_t {6});
    question.Put (CuStuff::ConsoleSessionInfo ());
    question.PutText (call.function);
    question.PutText (call.declarations);
    question.Put (static_cast<std::uint32_t> (call.arguments.size ()));
    for (const Call::Argument& argument : call.arguments)
    {
        question.PutText (argument.typeCode);
        question.PutText (argument.value);
    }
    question.Put (call.logFilter);
    question.PutText (call.logFile);
    question.PutText (directory);
    drives.WriteMappings (question);
    const Call::Library& library = call.library;
    for (const std::string* text :
         {&library.path, &library.function, &library.exportName, &library.resultCode, &library.signature})
        question.PutText (*text);
    return std::move (question.Data ());
}

// The answers about lists begin with success, and with the message of a failure.
bool isSuccess (Answer& answer)
{
    const bool isDone = answer.Bool ();
    const int id = answer.Word ();
    const std::string message = answer.Text ();
    return answer.IsGood () && (isDone || CuFail (id, "[*]", message));
}
}

Outcome CwAdmService::Transact (Request type, std::string_view question, std::string& answer, std::uint32_t timeout,
                                std::string_view machine)
{
    answer.clear ();
    const CuBlowFish cipher (CuBuiltinKey (CuKey::Service));
    const std::string frame = frameOf (type, std::string (question), cipher);
    auto stream =
        connect (machine, timeout == Forever ? std::nullopt : std::optional (std::max (timeout, OneAttempt)));
    const Outcome outcome = stream && stream->write (frame) == frame.size ()
                                ? receive (*stream, cipher, answer, machine)
                                : reportBreak (machine);
    if (outcome != Outcome::Done)
        CuFail (0, {"Bei der Kommunikation mit dem Morvane Administrations-Dienst ist ein Fehler aufgetreten.",
                    "An error occurred during communication with the Morvane administration service."});
    return outcome;
}

bool CwAdmService::IsAvailable (std::string_view machine)
{
    return connect (machine, 0) || platform::lastError () == platform::error::pipeBusy;
}

bool CwAdmService::RunCommandFile (std::string_view path, CommandResult& result, std::uint32_t timeout,
                                   std::string_view machine)
{
    result = {};
    CommandFile file;
    if (!machine.empty ())
        file.path = path;
    else if (!file.Prepare (path))
        return false;
    CuByteWriter question;
    question.Put (std::uint16_t {4});
    for (const std::string* text : {&file.path, &file.copy, &file.mapping.target})
        question.PutText (*text);
    question.Put (static_cast<std::uint16_t> (file.mapping.kind));
    question.Put (CuStuff::ConsoleSessionInfo ());

    std::string data;
    const Outcome outcome = Transact (Request::CommandFile, question.Data (), data, timeout, machine);
    if (outcome != Outcome::Done)
    {
        result.code = static_cast<std::uint32_t> (outcome);
        return false;
    }
    Answer answer (data, 2, {15330, 15318});
    const bool isDone = answer.Word () != 0;
    result.code = answer.Number ();
    result.message = answer.Text ();
    if (!answer.IsGood () || isDone)
        return answer.IsGood ();
    return CuFail (15305,
                   {"Beim Bearbeiten des Programm-Verzeichnisses durch den Dienst ist ein Fehler aufgetreten: [*].",
                    "An error occurred while processing the program directory by the service: [*]."},
                   result.code);
}

bool CwAdmService::ZrpCall (Call& call, std::uint32_t timeout, std::string_view machine)
{
    std::string data;
    if (Transact (Request::Call, callQuestion (call, machine), data, timeout, machine) != Outcome::Done)
        return false;
    Answer answer (data, 3, {15331, 15316});
    if (answer.Word () == 0)
    {
        const int id = static_cast<int> (answer.Number ());
        const std::string message = answer.Text ();
        return answer.IsGood () && CuFail (id, "[*]", message);
    }
    for (Call::Argument& argument : call.arguments)
        if (argument.changed.reset (); answer.Word () == 1)
            argument.changed = answer.Text ();
    call.resultCode = answer.Text ();
    call.result = answer.Text ();
    const std::string directory = answer.Text ();
    call.isEndRequested = answer.Word () != 0;
    call.needsFinish = answer.Word () != 0;
    return answer.IsGood () && (directory.empty () || CuStuff::SetCurrentDirectory (directory, 15317));
}

bool CwAdmService::IsFileApproved (std::string_view path, std::uint32_t timeout, std::string_view machine)
{
    const CuMsgSuppress quiet;
    CwDriveMask drive;
    drive.AddPath (path);
    CuByteWriter question;
    question.Put (std::uint16_t {3});
    question.PutText (path);
    question.PutText (ProgramName);
    drive.WriteMappings (question);
    std::string data;
    if (Transact (Request::Approval, question.Data (), data, timeout, machine) != Outcome::Done)
        return false;
    Answer answer (data, 3, {0, 0});
    const bool isApproved = answer.Word () == 1;
    return answer.IsGood () && isApproved;
}

bool CwAdmService::UpdateGlobalStore (std::string_view store, std::string_view id, bool add, std::uint32_t maximum,
                                      bool& granted, std::uint32_t timeout, std::string_view machine)
{
    granted = false;
    CuMemFmt question;
    question.PutStr (store);
    question.PutStr (id);
    question.PutBool (add);
    question.PutU32 (maximum);
    std::string data;
    if (Transact (Request::ChangeStore, question.Data (), data, timeout, machine) != Outcome::Done)
        return false;
    Answer answer (data, 15337);
    if (!isSuccess (answer))
        return false;
    granted = answer.Bool ();
    return answer.IsGood ();
}

std::optional<std::vector<std::string>> CwAdmService::GetGlobalStore (std::string_view store, std::uint32_t timeout,
                                                                      std::string_view machine)
{
    CuMemFmt question;
    question.PutStr (store);
    std::string data;
    if (Transact (Request::ListStore, question.Data (), data, timeout, machine) != Outcome::Done)
        return std::nullopt;
    Answer answer (data, 15338);
    if (!isSuccess (answer))
        return std::nullopt;
    std::vector<std::string> ids;
    for (std::uint32_t left = answer.Number (); left > 0 && answer.IsGood (); --left)
        ids.push_back (answer.Text ());
    return answer.IsGood () ? std::optional (std::move (ids)) : std::nullopt;
}
