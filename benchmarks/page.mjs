// The page in the real window. Each file of page/ exports a function that gets what a test gets, and answers its lines.
import fs from 'node:fs'

for (const file of fs.readdirSync(new URL('page', import.meta.url)).sort()) {
  const ends = []
  const test = { after: (end) => ends.push(end), passed: true }
  const { default: measure } = await import(`./page/${file}`)
  try {
    console.log(await measure(test))
  } catch (error) {
    console.error(error)
    process.exitCode = 1
    test.passed = false // so that what the launcher said is printed
  } finally {
    for (const end of ends.reverse()) await end()
  }
}
