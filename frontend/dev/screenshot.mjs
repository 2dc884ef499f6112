// Pictures of the page with the stand-in's data, for looking at one's work:
//
//   npm run shot -- FILE.png [size=1000x640] [theme=ambrel-light] [accent=#3b82f6] [empty] [many=300] [running=2] [installing] [stopped] [share] [pack-file] [skins=12] [empty-places] [gallery]
//     [STEP...]
//
// A step is the label of a button to press, "key:Escape" to press a key, "type:text" to type, or "hover:label", or "wait:2000"
// for what takes long to draw.
import { chromium } from 'playwright-core'
import { createServer } from 'vite'

const [file, ...words] = process.argv.slice(2)
const options = words.filter(word => /^(size|theme|accent|many|running|screenshots|mods|skins|sharing|files)=|^(empty|empty-places|slow|gallery|installing|no-microsoft|update|newcomer|pack-file|setups|share|stopped)$/.test(word))
const steps = words.filter(word => !options.includes(word))
const query = new URLSearchParams(options.join('&').replaceAll('#', '%23'))
const [width, height] = (query.get('size') ?? '1200x780').split('x').map(Number)

const server = await createServer({ server: { port: 0 }, logLevel: 'error' })
await server.listen()
const browser = await chromium.launch({
  executablePath: process.env.CHROMIUM ?? '/usr/bin/chromium',
  ignoreDefaultArgs: ['--hide-scrollbars'], // they take their place in the window too
})
const page = await browser.newPage({ viewport: { width, height } })
page.setDefaultTimeout(15_000)
page.on('pageerror', error => console.error(error.message))
page.on('console', message => message.type() === 'error' && console.error(message.text()))

const button = label => {
  const controls = page.locator(':is(button, [role=option], [role=gridcell], input, textarea):not([inert] *)').filter({ visible: true })
  const named = ['title', 'aria-label', 'placeholder'].map(name => page.locator(`[${name}="${label}"]`))
  const other = named.reduce((all, one) => all.or(one))
  return controls.filter({ hasText: label }).or(controls.and(other)).or(page.getByAltText(label)).last()
}
async function settle() {
  await page.waitForFunction(() => document.querySelector('main').textContent !== '') // a view's code comes when it shows
  await page.waitForTimeout(450) // animations
}

try {
  await page.goto(`${server.resolvedUrls.local[0]}${query.has('gallery') ? 'dev/gallery.html' : ''}?${query}`, { timeout: 60_000 })
  await page.waitForSelector('main')
  await settle()
  for (const step of steps) {
    const [, action, what] = step.match(/^(key|type|hover|wait):(.*)$/) ?? []
    if (action === 'key') await page.keyboard.press(what)
    else if (action === 'type') await page.keyboard.type(what)
    else if (action === 'wait') await page.waitForTimeout(Number(what))
    else if (action === 'hover') await button(what).hover()
    else await button(step).click()
    await settle()
  }
} finally {
  await page.screenshot({ path: file })
  await browser.close()
  await server.close()
}
