import { chromium } from 'playwright-core'
const browser = await chromium.launch({ executablePath: '/usr/bin/chromium' })
const page = await browser.newPage({ viewport: { width: 1200, height: 780 } })
page.setDefaultTimeout(60000)
await page.goto('http://localhost:5399/'); await page.waitForSelector('main')
await page.getByRole('button', { name: 'Instances' }).first().click()
await page.getByRole('button', { name: 'New instance' }).first().click()
await page.getByRole('radio', { name: 'Modrinth' }).click()
await page.waitForTimeout(3000); await page.screenshot({path:'/tmp/browse/w.png'}); await page.locator('article [aria-label="Hollow Depths"]').click({timeout:8000})
await page.getByRole('button', { name: 'Install latest' }).click()
for (let i = 0; i < 8; i++) { await page.waitForTimeout(200); console.log(await page.evaluate(() => { const b = document.querySelector('[role=progressbar]'); return b && [b.getAttribute('aria-valuenow'), b.firstElementChild.style.width, getComputedStyle(b.firstElementChild).width, b.clientWidth, getComputedStyle(b.firstElementChild).transition] })) }
await browser.close()
