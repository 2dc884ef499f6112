# A desktop's keyring, as far as the launcher knows it. The file that the argument names says how it is: "open";
# "locked", which it then stays until it reads "open"; "refused", when its owner will not unlock it; "slow" or "silent" to
# answer. Keeps its secrets in another file beside it. Prints "asked" when its owner is to unlock it.
import json
import sys

from gi.repository import Gio, GLib

SERVICE = "org.freedesktop.Secret."
ROOT = "/org/freedesktop/secrets"
LOGIN = ROOT + "/collection/login"
INTERFACES = """<node>
<interface name="org.freedesktop.Secret.Service">
<method name="OpenSession"><arg type="s" direction="in"/><arg type="v" direction="in"/><arg type="v" direction="out"/><arg type="o" direction="out"/></method>
<method name="SearchItems"><arg type="a{ss}" direction="in"/><arg type="ao" direction="out"/><arg type="ao" direction="out"/></method>
<method name="Unlock"><arg type="ao" direction="in"/><arg type="ao" direction="out"/><arg type="o" direction="out"/></method>
<method name="GetSecrets"><arg type="ao" direction="in"/><arg type="o" direction="in"/><arg type="a{o(oayays)}" direction="out"/></method>
<method name="ReadAlias"><arg type="s" direction="in"/><arg type="o" direction="out"/></method>
<property name="Collections" type="ao" access="read"/>
</interface>
<interface name="org.freedesktop.Secret.Collection">
<method name="CreateItem"><arg type="a{sv}" direction="in"/><arg type="(oayays)" direction="in"/><arg type="b" direction="in"/><arg type="o" direction="out"/><arg type="o" direction="out"/></method>
<property name="Items" type="ao" access="read"/><property name="Label" type="s" access="read"/>
<property name="Locked" type="b" access="read"/>
<property name="Created" type="t" access="read"/><property name="Modified" type="t" access="read"/>
</interface>
<interface name="org.freedesktop.Secret.Item">
<method name="GetSecret"><arg type="o" direction="in"/><arg type="(oayays)" direction="out"/></method>
<property name="Attributes" type="a{ss}" access="read"/><property name="Label" type="s" access="read"/>
<property name="Locked" type="b" access="read"/>
<property name="Created" type="t" access="read"/><property name="Modified" type="t" access="read"/>
</interface>
<interface name="org.freedesktop.Secret.Prompt">
<method name="Prompt"><arg type="s" direction="in"/></method><method name="Dismiss"/>
<signal name="Completed"><arg type="b"/><arg type="v"/></signal>
</interface>
</node>"""

bus = Gio.bus_get_sync(Gio.BusType.SESSION)
info = Gio.DBusNodeInfo.new_for_xml(INTERFACES)


def read(path, other):
    try:
        return open(path).read()
    except FileNotFoundError:
        return other


def state():
    return read(sys.argv[1], "open").strip()


def is_locked():
    return state() in ("locked", "refused")


secrets = json.loads(read(sys.argv[1] + ".secrets", "{}"))  # by object path: [attributes, bytes]


def wait_for_owner():
    if state() == "locked":
        return True
    result = GLib.Variant("(bv)", (is_locked(), GLib.Variant("ao", [] if is_locked() else list(secrets))))
    bus.emit_signal(None, ROOT + "/prompt", SERVICE + "Prompt", "Completed", result)
    return False


def answer(path, method, values):
    def secret(item, session):
        return (session, b"", bytes(secrets[item][1]), "text/plain")

    if method == "OpenSession":
        return ("(vo)", (GLib.Variant("s", ""), ROOT + "/session")) if values[0] == "plain" else None
    if method == "SearchItems":
        found = [item for item, (attributes, _) in secrets.items() if values[0].items() <= attributes.items()]
        return "(aoao)", ([], found) if is_locked() else (found, [])
    if method == "Unlock":
        return "(aoo)", ([], ROOT + "/prompt") if is_locked() else (values[0], "/")
    if method == "Prompt":
        print("asked", flush=True)
        GLib.timeout_add(50, wait_for_owner)
        return "()", ()
    if method == "GetSecrets":
        return "(a{o(oayays)})", ({} if is_locked() else {item: secret(item, values[1]) for item in values[0]},)
    if method == "GetSecret":
        return None if is_locked() else ("((oayays))", (secret(path, values[0]),))
    if method == "ReadAlias":
        return "(o)", (LOGIN,)
    if method == "CreateItem":
        item = f"{LOGIN}/{len(secrets) + 1}"
        secrets[item] = [values[0][SERVICE + "Item.Attributes"], list(values[1][2])]
        open(sys.argv[1] + ".secrets", "w").write(json.dumps(secrets))
        register(item, "Item")
        return "(oo)", (item, "/")


def called(connection, sender, path, interface, method, parameters, call):
    def reply():
        result = answer(path, method, parameters.unpack())
        if result:
            call.return_value(GLib.Variant(*result))
        else:
            error = SERVICE + "Error.IsLocked" if method == "GetSecret" else "org.freedesktop.DBus.Error.NotSupported"
            call.return_dbus_error(error, "refused")

    if state() == "slow":
        GLib.timeout_add(3000, reply)
    elif state() != "silent":
        reply()


def property_of(connection, sender, path, interface, name):
    return {
        "Collections": GLib.Variant("ao", [LOGIN]),
        "Items": GLib.Variant("ao", list(secrets)),
        "Attributes": GLib.Variant("a{ss}", secrets.get(path, [{}])[0]),
        "Label": GLib.Variant("s", "Login"),
        "Locked": GLib.Variant("b", is_locked()),
        "Created": GLib.Variant("t", 0),
        "Modified": GLib.Variant("t", 0),
    }[name]


def register(path, interface):
    bus.register_object(path, info.lookup_interface(SERVICE + interface), called, property_of, None)


register(ROOT, "Service")
register(LOGIN, "Collection")
register(ROOT + "/aliases/default", "Collection")
register(ROOT + "/prompt", "Prompt")
for item in secrets:
    register(item, "Item")
Gio.bus_own_name_on_connection(bus, "org.freedesktop.secrets", 0, None, None)
print("ready", flush=True)
GLib.MainLoop().run()
