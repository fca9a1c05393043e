/*
 * Turns a stored form test and the counts of its versions into figures that can be compared.
 * testFigures fetches the counts for a workspace, variantsOf joins them to the variants kept in
 * the test's own row, and verdict weighs the result of that join. A change of status goes through
 * runTest, which names the tables it touches.
 */
import type { Row } from '#core/data/client.ts'
import { callDatabase } from '#core/data/functions.ts'
import { tableQuery } from '#core/data/queries.ts'
import { defineRecords } from '#core/data/records.ts'
import { write } from '#core/data/write.ts'
import { type ABVariant, confidenceOf, rateOf } from '#lib/forms/abTests.ts'
import { isObject, readList, readNumber, readText } from '#lib/read.ts'

export type FormTest = Row<'inquira_tests'>

export const tests = defineRecords({
  table: 'inquira_tests',
  key: 'inquira-tests',
  scope: 'workspace_id',
  order: [['created_at', 'desc']],
  messages: { removed: 'Test deleted' },
})

/**
 * Without a workspace the key holds null and the query stays disabled, which is what the `!` in
 * `read` relies on.
 */
export const testFigures = (workspaceId: string | undefined) =>
  tableQuery({
    key: ['inquira-test-figures', workspaceId ?? null],
    tables: ['inquira_tests', 'inquira_responses'],
    enabled: Boolean(workspaceId),
    read: () => callDatabase('inquira_test_figures', { p_workspace_id: workspaceId! }),
  })

interface Figure {
  test_id: string
  version_id: string
  views: number
  began: number
  submissions: number
  seconds: number | null
}

/**
 * A missing or empty winner leaves p_winner out of the call, as spreading undefined or '' adds
 * nothing.
 */
export const runTest = (id: string, status: 'running' | 'paused' | 'completed', winner?: string) =>
  write({
    run: () =>
      callDatabase('inquira_run_test', {
        p_id: id,
        p_status: status,
        ...(winner && { p_winner: winner }),
      }),
    changes: ['inquira_tests', 'inquira_forms'],
  })

/** The variants of a test with how they do. */
export function variantsOf(test: FormTest, figures: readonly Figure[] = []): ABVariant[] {
  return readList(test.variants).flatMap((variant) => {
    if (!isObject(variant)) return []
    // Both ids have to match, as the figures cover a whole workspace. A variant without figures
    // counts as zero throughout.
    const found = figures.find(
      ({ test_id, version_id }) => test_id === test.id && version_id === variant.version_id,
    )
    // Whoever answered has seen it, also where their network had too many views counted.
    const views = Math.max(found?.views ?? 0, found?.began ?? 0)
    const submissions = found?.submissions ?? 0
    const id = readText(variant.id, '')
    // With 3 views and 5 begun, views is 5, so the bounce rate is taken from 0 of 5 and can't turn
    // negative.
    return {
      id,
      name: readText(variant.name, ''),
      description: readText(variant.description, ''),
      trafficPercent: readNumber(variant.trafficPercent, 0),
      views,
      submissions,
      conversionRate: rateOf(submissions, views),
      avgCompletionTime: Math.round(found?.seconds ?? 0),
      bounceRate: rateOf(views - (found?.began ?? 0), views),
      isControl: variant.isControl === true,
      isWinner: test.winner_id === id,
    }
  })
}

/** Whether the best variant really is better than the unchanged form. */
export function verdict(test: FormTest, variants: readonly ABVariant[]) {
  const control = variants.find(({ isControl }) => isControl)
  // On equal rates the earlier variant stays on top. An empty list gives undefined.
  const best = variants.reduce<ABVariant | undefined>(
    (top, next) => (top && top.conversionRate >= next.conversionRate ? top : next),
    undefined,
  )
  const rival = best === control ? variants.find((variant) => variant !== control) : control
  // Without a control there is no rival, and confidence stays 0.
  const confidence = best && rival ? confidenceOf(best, rival) : 0
  const visitors = variants.reduce((sum, { views }) => sum + views, 0)
  // Both have to hold: a confidence of 97 from 400 visitors isn't clear where min_sample_size is
  // 500.
  return {
    best,
    confidence,
    visitors,
    isClear: confidence >= 95 && visitors >= test.min_sample_size,
  }
}
