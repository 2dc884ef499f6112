# A small window from which xdotool can drag files; their paths are the arguments.
import pathlib
import sys

import gi

gi.require_version("Gdk", "3.0")
gi.require_version("Gtk", "3.0")
from gi.repository import Gdk, Gtk

window = Gtk.Window(title="drag source", default_width=100, default_height=100, type=Gtk.WindowType.POPUP)
area = Gtk.EventBox()
window.add(area)
area.drag_source_set(Gdk.ModifierType.BUTTON1_MASK, [], Gdk.DragAction.COPY)
area.drag_source_add_uri_targets()
addresses = [pathlib.Path(path).as_uri() for path in sys.argv[1:]]
area.connect("drag-data-get", lambda _, context, data, info, time: data.set_uris(addresses))
window.connect("map-event", lambda *_: print("shown", flush=True))
window.move(0, 0)
window.show_all()
Gtk.main()
