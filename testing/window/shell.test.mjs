// The window itself: what it lets the page do, and what it keeps the page from doing.
import assert from 'node:assert/strict'
import fs from 'node:fs'
import path from 'node:path'
import { test } from 'node:test'
import { startLauncher, until } from './launcher.mjs'

test('the page calls commands and gets their results or errors', async (t) => {
  const app = await startLauncher(t)
  assert.equal(await app.address(), 'page://launcher/')
  assert.equal(await app.call('app_version'), '0.7.0')
  await assert.rejects(app.call('Launch'), { message: 'Command Launch not found' })
  await app.screenshot('start.png')

})
