/** `npm run pitch`: counts anew what the investor deck says of the code, and prints the deck as its PDF. */
import { globSync, readFileSync } from 'node:fs'
import { readFile, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { pathToFileURL } from 'node:url'
import { chromium } from 'playwright'
import { findChromium } from '../shell/platform/chromium/findChromium.ts'

const root = join(import.meta.dirname, '..')
const deck = join(root, 'pitch/index.html')
const files = (pattern: string) => globSync(pattern, { cwd: root })

const countTests = () =>
  files('{src,backend,supabase,shell,scripts,tests}/**/*.test.{ts,tsx}')
    .map(
      (file) => readFileSync(join(root, file), 'utf8').match(/^\s*(it|test)(\.each)?\(/gm)?.length,
    )
    .reduce<number>((sum, count = 0) => sum + count, 0)

async function countTables(): Promise<number> {
  const types = await readFile(join(root, 'src/lib/database.generated.ts'), 'utf8')
  const [, tables = ''] = types.split(/^\s*Tables: \{$/m)
  return tables.split(/^\s*(Views|Functions): /m)[0]!.match(/\bRow: /g)?.length ?? 0
}

const facts: Record<string, number> = {
  apps: files('src/apps/*/app.ts').length,
  functions: files('supabase/functions/*/index.ts').length,
  journeys: files('tests/journeys/*.test.ts').length,
  tables: await countTables(),
  tests: countTests(),
}

const written = await readFile(deck, 'utf8')
const counted = written.replace(
  /<span([^>]*) data-fact="(\w+)"([^>]*)>[^<]*<\/span>/g,
  (place, before: string, name: string, after: string) => {
    const value = facts[name]
    if (!value) throw new Error(`Nobody counts "${name}": ${place}`)
    const attributes = before.replace(/data-count="\d+"/, `data-count="${value}"`)
    return `<span${attributes} data-fact="${name}"${after}>${value.toLocaleString('en')}</span>`
  },
)
await writeFile(deck, counted)

const browser = await chromium.launch({ executablePath: findChromium() })
const page = await browser.newPage({ viewport: { width: 1600, height: 900 } })
// The deck brings its font along; what it would load from elsewhere isn't waited for.
await page.route(/^https?:/, (route) => route.abort())
await page.emulateMedia({ media: 'print', reducedMotion: 'reduce' })
await page.goto(pathToFileURL(deck).href)
await page.evaluate(() => document.fonts.ready)
// Slides are fitted in the frame after the fonts have come.
await page.evaluate(
  () => new Promise((done) => requestAnimationFrame(() => requestAnimationFrame(done))),
)
await page.pdf({
  path: join(root, 'pitch/pdf/orvane-investor-deck.pdf'),
  width: '1600px',
  height: '900px',
  printBackground: true,
})
await browser.close()
console.log(facts)
