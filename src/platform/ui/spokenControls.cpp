#include "platform/ui/spokenControls.h"

#include "platform/ui/text.h"

#include <QtDBus/QDBusArgument>
#include <QtDBus/QDBusConnection>
#include <QtDBus/QDBusError>
#include <QtDBus/QDBusMessage>
#include <QtDBus/QDBusObjectPath>
#include <QtDBus/QDBusPendingCall>
#include <QtDBus/QDBusPendingReply>
#include <QtDBus/QDBusVariant>

#include <algorithm>
#include <mutex>

namespace platform
{
using namespace Qt::StringLiterals;

namespace
{
constexpr int longestAnswer = 500; // milliseconds; a program that hangs has no controls
constexpr int mostPlaces = 5000;   // in a window; some programs name each other's parts in circles
constexpr int longestText = 999;   // of a field, which may hold a book
constexpr int firstPlace = 1001;   // above the numbers that buttons have by custom

// A control is known by its program and a path there.
struct Place
{
    QString program, path;
};

struct SpokenControl
{
    Place place;
    DesktopWindow described;
};

// The roles that are controls here too. What stands inside them belongs to them.
struct Role
{
    std::string_view name;
    const char* className;
};
constexpr Role roles[] = {
    {"push button", "Button"},
    {"button", "Button"},
    {"toggle button", "Button"},
    {"check box", "Button"},
    {"radio button", "Button"},
    {"label", "Static"},
    {"text", "Edit"},
    {"entry", "Edit"},
    {"password text", "Edit"},
    {"combo box", "ComboBox"},
    {"list", "ListBox"},
    {"table", "SysListView32"},
    {"tree table", "SysListView32"},
    {"tree", "SysTreeView32"},
    {"progress bar", "msctls_progress32"},
    {"scroll bar", "ScrollBar"},
};

struct UsualButton
{
    int number;
    const char *german, *english;
};
constexpr UsualButton usualButtons[] = {
    {1, "OK", "OK"},  {2, "Abbrechen", "Cancel"}, {4, "Wiederholen", "Retry"}, {5, "Ignorieren", "Ignore"},
    {6, "Ja", "Yes"}, {7, "Nein", "No"},          {8, "Schließen", "Close"},   {9, "Hilfe", "Help"}};

int numberOf (std::string_view text, std::size_t place)
{
    for (const UsualButton& usual : usualButtons)
        if (text == usual.german || text == usual.english)
            return usual.number;
    return firstPlace + static_cast<int> (place);
}

// The programs meet on a bus of their own; the display knows where it is.
QDBusConnection connect (const X11& display)
{
    static std::mutex connecting;
    const std::lock_guard lock (connecting);
    const QString name = u"screen readers"_s;
    if (const QDBusConnection known (name); known.isConnected ())
        return known;
    QDBusConnection::disconnectFromBus (name);
    std::string address = display.bytes (display.root (), "AT_SPI_BUS");
    address.resize (std::min (address.find (';'), address.size ()));
    // Others may be commands, and whoever has the display writes this.
    return address.starts_with ("unix:") ? QDBusConnection::connectToBus (QString::fromStdString (address), name)
                                         : QDBusConnection (name);
}

class Speech
{
public:
    explicit Speech (const X11& display) : bus_ (connect (display)) {}

    std::vector<SpokenControl> controlsIn (const DesktopWindow& window)
    {
        std::vector<SpokenControl> controls;
        const auto place = bus_.isConnected () && window.process != 0 ? find (window) : std::nullopt;
        constexpr std::uint32_t showing = 1u << 25, visible = 1u << 30; // some programs know only the second
        for (const std::uint32_t state : {showing, visible})
            if (place && controls.empty ())
                addControls (*place, state, controls);
        return isAnswering_ ? std::move (controls) : std::vector<SpokenControl> ();
    }

    void press (const Place& control)
    {
        constexpr int first = 0; // what a click does
        bus_.send (message (control, "Action", u"DoAction"_s, {first}));
    }

private:
    using Arguments = QVariantList;

    static QDBusMessage message (const Place& place, const char* interface, const QString& method,
                                 const Arguments& arguments = {})
    {
        QDBusMessage call = QDBusMessage::createMethodCall (place.program, place.path,
                                                            u"org.a11y.atspi."_s + QLatin1String (interface), method);
        call.setArguments (arguments);
        return call;
    }

    QDBusPendingCall ask (const QDBusMessage& call) { return bus_.asyncCall (call, longestAnswer); }

    QVariant answer (QDBusPendingCall call)
    {
        if (isAnswering_)
            call.waitForFinished ();
        const QDBusMessage reply = call.reply ();
        if (reply.type () == QDBusMessage::ReplyMessage)
            return reply.arguments ().value (0);
        // A refusal is an answer too: what was asked about has gone, or has no such thing.
        const QDBusError::ErrorType error = call.error ().type ();
        isAnswering_ &= error != QDBusError::NoReply && error != QDBusError::Timeout &&
                        error != QDBusError::TimedOut && error != QDBusError::Disconnected;
        return {};
    }

    QDBusPendingCall askName (const Place& place)
    {
        QDBusMessage call = QDBusMessage::createMethodCall (place.program, place.path,
                                                            u"org.freedesktop.DBus.Properties"_s, u"Get"_s);
        call.setArguments ({u"org.a11y.atspi.Accessible"_s, u"Name"_s});
        return ask (call);
    }

    std::string nameIn (const QDBusPendingCall& call)
    {
        return fromQt (answer (call).value<QDBusVariant> ().variant ().toString ());
    }

    std::vector<Place> childrenOf (const Place& place)
    {
        std::vector<Place> children;
        const QVariant reply = answer (ask (message (place, "Accessible", u"GetChildren"_s)));
        if (!reply.isValid ())
            return children;
        const auto list = reply.value<QDBusArgument> ();
        list.beginArray ();
        while (!list.atEnd ())
        {
            Place child;
            QDBusObjectPath path;
            list.beginStructure ();
            list >> child.program >> path;
            list.endStructure ();
            child.path = path.path ();
            children.push_back (std::move (child));
        }
        list.endArray ();
        return children;
    }

    std::uint32_t processOf (const QString& program)
    {
        QDBusMessage call =
            QDBusMessage::createMethodCall (u"org.freedesktop.DBus"_s, u"/org/freedesktop/DBus"_s,
                                            u"org.freedesktop.DBus"_s, u"GetConnectionUnixProcessID"_s);
        call.setArguments ({program});
        return QDBusPendingReply<std::uint32_t> (ask (call)).value ();
    }

    std::optional<Place> find (const DesktopWindow& window)
    {
        const Place all {u"org.a11y.atspi.Registry"_s, u"/org/a11y/atspi/accessible/root"_s};
        for (const Place& program : childrenOf (all))
            if (processOf (program.program) == window.process)
                for (const Place& other : childrenOf (program))
                    if (nameIn (askName (other)) == window.text)
                        return other;
        return std::nullopt;
    }

    // Adds the controls of a window that are in this state.
    void addControls (const Place& place, std::uint32_t state, std::vector<SpokenControl>& controls)
    {
        struct Child
        {
            Place place;
            QDBusPendingCall role, name, state;
        };
        std::vector<Child> children;
        for (const Place& child : childrenOf (place)) // all questions at once, then the answers
            children.push_back ({child, ask (message (child, "Accessible", u"GetRoleName"_s)), askName (child),
                                 ask (message (child, "Accessible", u"GetState"_s))});
        for (const Child& child : children)
        {
            const std::string role = fromQt (answer (child.role).toString ());
            const auto states = qdbus_cast<QList<std::uint32_t>> (answer (child.state));
            if (!isAnswering_ || --placesLeft_ < 0 || !(states.value (0) & state))
                continue;
            const auto known = std::ranges::find (roles, role, &Role::name);
            if (known == std::end (roles))
            {
                addControls (child.place, state, controls);
                continue;
            }
            std::string text = nameIn (child.name);
            if (role == "text" || role == "entry")
                text =
                    fromQt (answer (ask (message (child.place, "Text", u"GetText"_s, {0, longestText}))).toString ());
            const int number = numberOf (text, controls.size ());
            controls.push_back ({child.place, {.className = known->className, .text = text, .controlId = number}});
        }
    }

    QDBusConnection bus_;
    bool isAnswering_ = true;
    int placesLeft_ = mostPlaces;
};
}

std::vector<DesktopWindow> spokenControls (const X11& display, const DesktopWindow& window)
{
    std::vector<DesktopWindow> result;
    for (SpokenControl& control : Speech (display).controlsIn (window))
        result.push_back (std::move (control.described));
    return result;
}

bool pressSpoken (const X11& display, const DesktopWindow& window, int command)
{
    Speech speech (display);
    for (const SpokenControl& control : speech.controlsIn (window))
        if (control.described.controlId == command)
        {
            speech.press (control.place);
            return true;
        }
    return fail (error::notSupported);
}
}
