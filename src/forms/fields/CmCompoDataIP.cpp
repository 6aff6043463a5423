// An IP address of either kind, between two others.
#include "forms/definition/CwSetVarCheck.h"
#include "forms/definition/CwSetVarHint.h"
#include "forms/definition/CwSetVarKeys.h"
#include "forms/fields/CmCompoDataKinds.h"
#include "forms/form/CmCompoDataBuild.h"
#include "forms/form/CmCompoDataControls.h"
#include "network/CuNetwork.h"
#include "network/CwNet.h"
#include "platform/network/address.h"

using namespace CwSetVarCheck;

namespace
{
// What define keeps for the other functions of this kind. In each pair the first address is the
// lower limit and the second the upper one, and both limits are themselves allowed.
struct IP
{
    using Limits4 = std::pair<platform::Ipv4Bytes, platform::Ipv4Bytes>;
    using Limits6 = std::pair<platform::Ipv6Groups, platform::Ipv6Groups>;

    std::variant<Limits4, Limits6> limits; // tells the kind of addresses too
};

// ---- Its definition

template <class Address>
Address readAddress (CwSetVarKeys& keys, std::string_view key, std::optional<Address> (*read) (std::string_view),
                     typename Address::value_type otherwise)
{
    Address address;
    address.fill (otherwise);
    const std::string text = keys.Text (key);
    if (text.empty ())
        return address;
    if (const auto given = read (text))
        return *given;
    // A text that can't be read is reported, yet the function still returns the widest limit. The
    // caller thus gets a complete pair either way and need not test for failure.
    keys.Fail (10805,
               {"Die für die Variable \"[*]\" als [*] angegebene IP-Adresse ist ungültig:",
                "The IP address specified for variable \"[*]\" as [*] is invalid:"},
               keys.Variable (), key);
    return address;
}

std::any define (CwSetVarKeys& keys, CwSetVarVar&)
{
    // OneOf gives the place of the chosen word in the list, so 1 stands for IPv6. Whatever else it
    // returns leads to IPv4 below. The order of the words in that string must therefore stay as it
    // is.
    if (keys.OneOf<int> ("IpType", "IPv4|IPv6") == 1)
        return IP {IP::Limits6 {readAddress<platform::Ipv6Groups> (keys, "Min", CwNet::TextToIPv6, 0),
                                readAddress<platform::Ipv6Groups> (keys, "Max", CwNet::TextToIPv6, 0xFFFF)}};
    return IP {IP::Limits4 {readAddress<platform::Ipv4Bytes> (keys, "Min", CuStuff::ParseIpAddress, 0),
                            readAddress<platform::Ipv4Bytes> (keys, "Max", CuStuff::ParseIpAddress, 0xFF)}};
}

void hint (CwSetVarHint& hint, const CwSetVarVar& variable)
{
    // The alternative held by the limits decides which example addresses are shown, just as it
    // later decides how the input is parsed.
    if (std::holds_alternative<IP::Limits4> (variable.As<IP> ()->limits))
    {
        hint.Add (
            {"IP-Adressen werden in der Form \"a.b.c.d\" erwartet, wobei jeder Platzhalter für eine Zahl von 0 bis "
             "255 steht (z.B. [*] oder [*]).",
             "IP addresses must be specified as \"a.b.c.d\", where each palceholder may be a number from 0 to 255 "
             "(e.g. [*] or [*])."},
            "192.168.0.1", "127.0.0.1");
        hint.AddColors ();
    }
    else
        hint.Add ({"Geben Sie hier eine IPv6-Adresse ein wie [*], [*], oder [*].",
                   "Enter here an IPv6 address like [*], [*], or [*]."},
                  "2001:0db8:85a3:08d3:1319:8a2e:0370:7344", "2001:db8::57ab:1428", "::ffff:127.0.0.1");
}

// ---- Its value

std::string readComplaint (const platform::Ipv4Bytes&)
{
    // The two overloads differ in the type of their argument only, and the address itself is not
    // used. This lets the template below choose a message for its kind of address without a
    // further parameter.
    return unreadable ({"Bitte geben Sie eine gültige IP-Adresse an (wie z.B. 192.168.0.1 oder 127.0.0.1).",
                        "Please enter a valid IP address (like 192.168.0.1 or 127.0.0.1)."});
}

std::string readComplaint (const platform::Ipv6Groups&)
{
    takeReport (); // that of the system
    return say ({"Bitte geben Sie eine gültige IPv6-Adresse an (wie z.B. [*], [*], oder [*]).",
                 "Please enter a valid IPv6 address (like [*], [*] or [*])."},
                "2001:0db8:85a3:08d3:1319:8a2e:0370:7344", "2001:db8::57ab:1428", "::ffff:127.0.0.1");
}

template <class Address>
std::string checkAddress (const std::string& text, const std::pair<Address, Address>& limits,
                          std::optional<Address> (*read) (std::string_view), std::string (*write) (const Address&))
{
    const auto address = read (text);
    // This must come before the comparisons, which need a parsed address. The lower limit is
    // passed just to select the overload.
    if (!address)
        return readComplaint (limits.first);
    if (*address < limits.first)
        return say ({"Die IP-Adresse [*] ist ungültig, da sie kleiner als die vorgegebene Untergrenze [*] ist.",
                     "[*] is not a valid IP address here. Please enter a value of [*] or greater."},
                    text, write (limits.first));
    if (*address > limits.second)
        return say ({"Die IP-Adresse [*] ist ungültig, da sie größer als die vorgegebene Obergrenze [*] ist.",
                     "[*] is not a valid IP address here. Please enter a value of [*] or smaller."},
                    text, write (limits.second));
    return {};
}

std::string check (const CwSetVarVar& variable, const CwSetVarInput& input)
{
    const auto& data = *variable.As<IP> ();
    const std::string& text = input.Text ();
    // An empty input is no malformed address: missing decides about it, and the parser never sees
    // it.
    if (text.empty ())
        return missing (variable, {"Bitte geben Sie eine IP-Adresse ein.", "Please enter an IP address."});
    if (const auto* const limits = std::get_if<IP::Limits4> (&data.limits))
        return checkAddress<platform::Ipv4Bytes> (text, *limits, CuStuff::ParseIpAddress, CwNet::IPv4ToText);
    // The variant has two alternatives, so once Limits4 is ruled out this get finds Limits6.
    return checkAddress<platform::Ipv6Groups> (text, std::get<IP::Limits6> (data.limits), CwNet::TextToIPv6,
                                               CwNet::IPv6ToText);
}

bool build (CmCompoDataBuild& make, const CwSetVarItemView& item)
{
    using Type = CmVEdit_Pat::Type;
    // The box must expect the same kind of address that check will parse, so both look at the same
    // variant.
    const bool isLong = std::holds_alternative<IP::Limits6> (item.variable->As<IP> ()->limits);
    // Without a limit: an address that is cut off can be another one.
    return make.MakeLine (item,
                          CmCompoDataVEditPat::New (make.Form (), item.variable, isLong ? Type::Ip6 : Type::Ip4));
}
}

const CwSetVarKind CmCompoDataKinds::IP {
    .define = define, .hint = hint, .check = check, .build = build, .isText = true};
