// A player's first evening, from an empty data folder to the second start: once with the pointer, once by keyboard alone.
import assert from 'node:assert/strict'
import { test } from 'node:test'
import { setTimeout } from 'node:timers/promises'
import { findControl, startDesktop, startLauncher, startServices, until } from './launcher.mjs'

const [tab, enter, escape, control, down] = ['\uE004', '\uE007', '\uE00C', '\uE009', '\uE015']

/** Two ways to use a control by its name: `reach` gives it the focus, `press` uses it. */
const hands = {
  pointer(app) {
    return { press: app.use, reach: app.use }
  },
  keyboard(app) {
    const reach = (name) =>
      until(
        `the focus on ${name}`,
        async () => {
          if (await app.inPage(findControl, name, true)) return true
          await app.press(tab)
        },
        60000, // it may be dozens of controls away
      )
    let last = 0
    const press = async (name) => {
      await reach(name)
      await setTimeout(last + 450 - Date.now()) // a quicker second press is meant for the first one's button
      await app.press(enter)
      last = Date.now()
    }
    return { press, reach }
  },
}

for (const [name, hand] of Object.entries(hands))
  test(`a player's first evening, by ${name}`, async (t) => {
    const env = { JAVA_TOOL_OPTIONS: '-Dgame.stays=true -Dgame.logs=true' }
    const desktop = await startDesktop(t, { services: await startServices(t), env })
    const half = await startLauncher(t, { desktop, welcome: true })
    await half.waitFor('h1', 'Welcome to Vornick Launcher')
    await half.screenshot(`${name}-0-welcome.png`)
    await hand(half).press('Get started')
    await half.waitFor('h1', 'Make it yours')
    await hand(half).reach('Grey (default)')
    await half.press(down)
    await half.press(down)
    await half.waitFor('.theme-ocean')
    await half.quit()

    const app = await startLauncher(t, { desktop, welcome: true })
    const { press, reach } = hand(app)
    const write = async (field, text) => {
      await reach(field)
      await app.press(control, 'a')
      for (const letter of text) await app.press(letter)
    }

    await app.waitFor('.theme-ocean')
    await app.waitFor('h1', 'Welcome to Vornick Launcher')
    await press('Get started')
    await press('Next')
    await app.waitFor('h1', 'Coming from another launcher?')
    await press('Next')
    await press('6 GB')
    await press('Next')
    await write('Username', 'Juniper')
    await press('Add')
    await app.waitFor('[role=dialog] li', 'Juniper')
    await press('Next')
    await app.waitFor('h1', "You're all set")
    await press('Finish')
    await app.waitUntilGone('[role=dialog]')
    await app.waitFor('h1', 'Your next world starts here')
    await app.screenshot(`${name}-1-home.png`)

    await press('New instance')
    await write('Name', 'Home')
    await reach('Vanilla')
    await app.press('\uE014') // to the right
    await app.waitFor('[aria-checked=true]', 'Fabric')
    await app.waitFor('button:not(:disabled)', 'Create instance')
    await press('Create instance')
    await app.waitFor('main h1', 'Home')

    await app.inPage(() => {
      const look = () => (window.sawProgress ||= document.querySelector('main [role=progressbar]') !== null)
      new MutationObserver(look).observe(document.body, { childList: true, subtree: true })
    })
    const play = async (memory) => {
      await press('PLAY')
      await app.waitFor('main button', 'Game running')
      await press('Logs')
      await app.waitFor('[role=dialog] .log-info', `-Xmx${memory}M`)
      await app.screenshot(`${name}-2-log.png`)
      await app.press(escape)
      await app.waitUntilGone('[role=dialog]')
      await press('Stop')
      await app.waitFor('main button', 'PLAY')
      assert.equal(await app.find('[role=dialog], [role=alert]'), null, 'a stop is no crash')
    }
    await app.waitFor('aside', 'The Play screen')
    await press('Dismiss')
    await app.waitUntilGone('aside', 'The Play screen')
    await play(6144)
    assert.ok(await app.inPage(() => window.sawProgress))

    await press('Instance settings')
    await press('Override launcher default')
    await write('Maximum memory (-Xmx)', '3000')
    await press('Play') // which leaves the field
    await play(3000)

    await app.quit()
    const again = await startLauncher(t, { desktop })
    await again.waitFor('main h1', 'Home')
    assert.equal((await again.find('[aria-label=Welcome]')) ?? (await again.find('aside', 'The Play screen')), null, 'what was read once does not come back')
    await again.waitFor('nav button', 'Juniper')
    await again.waitFor('main li', 'Fabric')
    await again.screenshot(`${name}-3-again.png`)
    const next = hand(again)
    await next.press('View last log')
    await again.waitFor('[role=dialog] .log-info', '-Xmx3000M')
    await again.press(escape)
    await again.waitUntilGone('[role=dialog]')
    await next.press('Instance settings')
    await again.waitFor('[aria-label="Maximum memory (-Xmx)"]')
    assert.equal(await again.inPage(() => document.querySelector('[aria-label="Maximum memory (-Xmx)"]').value), '3000')

    await next.press('Settings')
    await again.click('[role=tab]', 'Launcher')
    await next.press('Start tour')
    await again.waitFor('h1', 'Welcome to Vornick Launcher')
    await again.click('[aria-label=Welcome] li:last-child button')
    await next.press('Finish')
    await again.waitFor('aside', 'The Play screen')
  })
