import type { TextKey } from '../i18n/translate'
import type { Closing } from '../native/records'
import { call } from '../native/transport'
import { ask } from '../parts/ask'
import { findInstance, flushInstances } from '../state/instances'
import { say } from '../state/say'
import { flushSettings } from '../state/settings'
import { saveTyped } from '../state/ui'

const kinds = new Map<string, TextKey>([
  ['__install__', 'page.closing.install'],
  ['__import__', 'page.closing.import'],
  ['__java__', 'page.closing.java'],
  ['export:', 'page.closing.export'],
  ['publish:', 'page.closing.publish'],
  ['content:', 'page.closing.content'],
  ['world:', 'page.closing.world'],
])

/** What goes on under one of the native side's names for it, such as "export:a", or "a" for work on that instance. */
function nameWork(key: string) {
  const [, kind, id = ''] = /^(\w+:)?([^:]*)/.exec(key)!
  return say(kinds.get(kind ?? id) ?? 'page.closing.instance', { name: findInstance(id)?.name ?? id })
}

let asking = false

async function askToClose({ work, restarts }: Closing) {
  if (asking) return
  asking = true
  const text = [say('page.closing.text'), ...new Set(work.map(nameWork))].map(line => (
    <span key={line} className="mb-1 block">
      {line}
    </span>
  ))
  const agreed = await ask({ title: say('page.closing.title'), text, confirm: say('page.closing.confirm'), cancel: say('page.closing.cancel'), danger: true })
  asking = false
  if (agreed) await call('window_quit', { restarts })
}

/** The window is about to close. When it may not, it comes back, so that the user sees why. */
export async function closeWindow(closing: Closing) {
  const answer = (saved: boolean) => call('window_saved', { closing: closing.id, saved }).catch(() => {})
  if (closing.work.length > 0) {
    void answer(false)
    return askToClose(closing)
  }
  saveTyped()
  const saved = await Promise.all([flushSettings(), flushInstances()])
  return answer(saved.every(Boolean))
}
