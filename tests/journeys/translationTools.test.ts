/*
 * Takes the German catalogues of installed Debian packages through the app's own reader and
 * writer, and lets gettext and translate-toolkit judge what comes out. Each catalogue is unpacked
 * to PO, converted to XLIFF and CSV, read into a map by translationsOf and written again by
 * writeTranslated. The second test builds a TMX and a TBX file and has a Python script read them.
 * All of this happens in one temporary folder whose file names are used again for each catalogue,
 * so the cases must run one after another.
 */
import { spawnSync } from 'node:child_process'
import { existsSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, beforeAll, expect, it } from 'vitest'
import { buildTbx } from '../../src/apps/versalo/exchange/tbx.ts'
import { buildTmx } from '../../src/apps/versalo/exchange/tmx.ts'
import { parseSource, writeTranslated } from '../../src/lib/localisation/readSource.ts'
import { segmentKey, type Translation } from '../../src/lib/localisation/sourceFile.ts'
import { unitsOf } from '../../src/lib/localisation/units.ts'
import { installPackage } from '../ground/debianPackage.ts'

/** Catalogues that every Debian has: with plurals, contexts, old headers and long texts. */
const catalogues = ['apt', 'bash', 'coreutils', 'dpkg', 'grep', 'sed', 'tar']
  .map((name) => `/usr/share/locale/de/LC_MESSAGES/${name}.mo`)
  .filter(existsSync)

const folder = mkdtempSync(join(tmpdir(), 'catalogues-'))
const at = (name: string) => join(folder, name)

function run(program: string, ...args: string[]): Buffer {
  // A child that prints more than maxBuffer is killed and has a null status, so the limit stands
  // far above Node's default of 1 MiB. A program that cannot be started has a null status as well
  // and ends in the same throw.
  const { status, stdout, stderr } = spawnSync(program, args, { maxBuffer: 1e9 })
  if (status !== 0) throw new Error(`${program} ${args.join(' ')}: ${stderr}`)
  return stdout
}

beforeAll(() => {
  installPackage('gettext', '/usr/bin/msgfmt')
  installPackage('translate-toolkit', '/usr/bin/po2xliff')
}, 300_000)
afterAll(() => rmSync(folder, { recursive: true }))

/** What a file holds in a language, with its own translations or with other texts. */
function translationsOf(
  name: string,
  bytes: Uint8Array,
  language: string,
  textOf?: (source: string) => string,
) {
  const all = new Map<string, Translation>()
  const file = parseSource(name, bytes, { own: 'de' })
  for (const unit of unitsOf(file, [language], file.target_language ?? 'de')) {
    // A given textOf wins over the file's own translation, and a unit without either gets an empty
    // text. Replaced texts are never drafts.
    const text = textOf?.(unit.source) ?? unit.target ?? ''
    // The form is part of the key, so that several forms of one segment do not overwrite each
    // other.
    all.set(segmentKey(unit.number, unit.form), { text, isDraft: !textOf && unit.draft })
  }
  return all
}

it.each(catalogues)(
  'gives %s back in each form, and in another language as gettext takes it',
  (path) => {
    writeFileSync(at('a.po'), run('msgunfmt', path))
    run('po2xliff', '--progress=none', at('a.po'), at('a.xlf'))
    run('po2csv', '--progress=none', at('a.po'), at('a.csv'))
    for (const name of ['a.po', 'a.xlf', 'a.csv']) {
      const bytes = new Uint8Array(readFileSync(at(name)))
      const own = translationsOf(name, bytes, 'de')
      // Without this, a reader that finds nothing could still hand back the same bytes and pass.
      expect(own.size).toBeGreaterThan(10)
      const back = writeTranslated(name, bytes, own, 'de', { own: 'de' })
      expect(Buffer.compare(back, bytes), name).toBe(0)
    }
    const bytes = new Uint8Array(readFileSync(at('a.po')))
    // The letter goes behind leading blanks, so "\nUsage" becomes "\nÉ Usage": msgfmt refuses a
    // translation that does not start with a line break where its source does.
    const french = translationsOf('a.po', bytes, 'fr', (source) =>
      source.replace(/^\s*/, (blanks) => `${blanks}É `),
    )
    writeFileSync(at('fr.po'), writeTranslated('a.po', bytes, french, 'fr', { own: 'de' }))
    run('msgfmt', '--check-format', '--check-domain', '-o', '/dev/null', at('fr.po'))

    const xliff = new Uint8Array(readFileSync(at('a.xlf')))
    // Angle brackets and the ampersand have to be escaped in XML; finding them plain in the PO
    // file shows that they survived both ways.
    const changed = translationsOf('a.xlf', xliff, 'de', (source) => `<neu> & ${source}`)
    writeFileSync(at('b.xlf'), writeTranslated('a.xlf', xliff, changed, 'de'))
    run('xliff2po', '--progress=none', at('b.xlf'), at('b.po'))
    expect(readFileSync(at('b.po'), 'utf8')).toContain('<neu> & ')
  },
)

it('writes memories and glossaries that other tools read', () => {
  const pair = { source_language: 'en', target_language: 'de' }
  const entry = { ...pair, source_text: 'A & <b>', target_text: 'Ä "b"' }
  writeFileSync(at('a.tmx'), buildTmx([entry]))
  writeFileSync(
    at('a.tbx'),
    buildTbx([{ ...pair, source_term: 'share', target_term: 'Anteil', is_forbidden: false }], {
      title: 'A',
    }),
  )
  const script = `
from translate.storage import factory
for name in ("a.tmx", "a.tbx"):
    for unit in factory.getobject("${folder}/" + name).units:
        print(unit.source, "=", unit.target)`
  writeFileSync(at('read.py'), script)
  // The system's Python is called by its full path because Debian installs the toolkit's modules
  // for that one.
  expect(run('/usr/bin/python3', at('read.py')).toString()).toBe(
    'A & <b> = Ä "b"\nshare = Anteil\n',
  )
})
