/*
 * Tests a template against the text that is expected of it. A fixture holds the values to fill in
 * and the expected text; a try renders the template and compares, and a run also stores the
 * outcome. Capturing makes the present output the new expectation. The latest stored run of each
 * fixture can then be read back by the fixture's id.
 */
import { type Json, type Row, supabase } from '#core/data/client.ts'
import { dataOf } from '#core/data/errors.ts'
import { tableQuery } from '#core/data/queries.ts'
import { defineRecords } from '#core/data/records.ts'
import { write } from '#core/data/write.ts'
import { diffLines } from '#lib/compare/lines.ts'
import { readObject } from '#lib/read.ts'
import type { RichDocument } from '#lib/richText/document.ts'
import { resolveTemplateText } from '#lib/templates/fillTemplate.ts'
import type { VariableRegistry } from '#lib/templates/variable.ts'

export type TemplateTestFixture = Row<'patternly_test_fixtures'>
export type TemplateTestRun = Row<'patternly_test_runs'>

export const fixtures = defineRecords({
  table: 'patternly_test_fixtures',
  key: 'patternly-fixtures',
  scope: 'template_id',
  order: [['created_at', 'asc']],
  messages: { added: 'Test added', updated: 'Test saved', removed: 'Test deleted' },
})

/** The latest outcome of each test of a template. */
export const latestRuns = (templateId: string) =>
  tableQuery<Map<string, TemplateTestRun>>({
    key: ['patternly-runs-template', templateId],
    tables: ['patternly_test_runs', 'patternly_test_fixtures'],
    read: async () => {
      // Covers the template's last 200 runs, so a fixture that last ran before those has no entry
      // in the map.
      const rows =
        dataOf(
          await supabase
            .from('patternly_test_runs')
            .select()
            .eq('template_id', templateId)
            .order('created_at', { ascending: false })
            .limit(200),
        ) ?? []
      // A later entry in a Map replaces an earlier one with the same key, so the rows are turned
      // to run from oldest to newest. Of two runs at 9:00 and 10:00, the one at 10:00 stays.
      return new Map(rows.toReversed().map((row) => [row.fixture_id, row]))
    },
  })

interface Tested {
  fixture: TemplateTestFixture
  body: RichDocument
  /**
   * Stored with the run; rendering doesn't use it.
   */
  version: number
  registry: VariableRegistry
}

/**
 * The most characters kept of an output or a diff. The cut comes after the comparison, so a
 * difference beyond this point still makes the test fail.
 */
const longest = 100_000

/** Line ends and blanks around lines say nothing of a template. */
const plain = (text: string) =>
  text
    .replace(/\r\n?/g, '\n')
    .split('\n')
    .map((line) => line.trim())
    .join('\n')
    .trim()
    .split('\n')

/**
 * An error thrown here becomes the status "error" in tryFixture. In captureGolden it goes on to
 * the caller before anything is saved.
 */
const render = ({ fixture, body, registry }: Tested) =>
  resolveTemplateText(body, registry, readObject(fixture.context))

/** What a test comes to, without storing it. */
export function tryFixture(tested: Tested) {
  const began = performance.now()
  let status: TemplateTestRun['status'] = 'pass'
  let actual = ''
  let diff: string | null = null
  let error: string | null = null
  try {
    actual = render(tested)
    const expected = tested.fixture.expected_text ?? ''
    // With no expected text there is nothing to compare. The template has been rendered by now, so
    // its output is kept, and a template that can't be rendered counts as an error and not as
    // skipped.
    if (!expected.trim()) status = 'skipped'
    else if (plain(expected).join() !== plain(actual).join()) {
      status = 'fail'
      // Keeps only the lines that differ. If "Fee: 10" was expected and "Fee: 12" came out, the
      // diff holds "− Fee: 10" and "+ Fee: 12".
      diff = diffLines(plain(expected), plain(actual))
        .filter(({ type }) => type !== 'same')
        .map(({ type, text }) => `${type === 'added' ? '+' : '−'} ${text}`)
        .join('\n')
        .slice(0, longest)
    }
  } catch (cause) {
    status = 'error'
    error = cause instanceof Error ? cause.message : String(cause)
  }
  // A run that takes 0.3 ms rounds to 0 and is given as 1, the least there is.
  return {
    status,
    actual_text: actual.slice(0, longest),
    diff,
    error,
    duration_ms: Math.max(1, Math.round(performance.now() - began)),
  }
}

export const runFixture = (tested: Tested) =>
  write({
    // Rendering errors are caught in tryFixture, so a broken template is stored as a run too. What
    // makes this write fail is the insert.
    run: async () => {
      const { id, template_id, workspace_id } = tested.fixture
      const row = { fixture_id: id, template_id, workspace_id, template_version: tested.version }
      const run = { ...row, ...tryFixture(tested) }
      return dataOf(await supabase.from('patternly_test_runs').insert(run).select().single())
    },
    changes: ['patternly_test_runs'],
  })

/** What comes out now is right, and is what every later run is measured by. */
export const captureGolden = (tested: Tested) =>
  fixtures.update({
    id: tested.fixture.id,
    expected_text: render(tested),
    is_golden: true,
  })

/**
 * Reads the values of a fixture as somebody typed them. Blank text counts as an empty object, and
 * text that isn't JSON throws the parser's own error.
 */
export const contextOf = (text: string): Json => {
  const parsed: unknown = JSON.parse(text.trim() || '{}')
  // typeof says "object" for null and for arrays as well, so both need a check of their own.
  if (typeof parsed !== 'object' || !parsed || Array.isArray(parsed)) {
    throw new Error('Write an object, as in {"company_name": "Lumen"}.')
  }
  return parsed as Json
}
