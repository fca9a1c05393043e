/*
 * Runs the translation function against a test backend and a model server with prepared answers.
 * One template with two sections is translated three times: the first run stores one section, the
 * second finishes the other, and the third finds nothing to do. The runs build on each other's
 * stored rows, so their order matters.
 */
import { afterAll, beforeAll, expect, it } from 'vitest'
import type { RichNode } from '#lib/richText/document.ts'
import { openTestBackend, type TestBackend } from '../../../tests/ground/backend.ts'
import { openModelServer } from '../../../tests/ground/modelServer.ts'

let backend: TestBackend
let model: Awaited<ReturnType<typeof openModelServer>>

beforeAll(async () => {
  const says = (...translations: string[]) => ({ text: JSON.stringify({ translations }) })
  // The first answer holds three lines, and its last one lacks the fields of the original, which
  // makes that section incomplete. The second answer gives the same line with both fields in
  // place.
  model = await openModelServer({
    'Keep it': says('Geheimhaltung', '<1>{{company_name}} schweigt.</1>', 'Ein Satz ohne Feld'),
    ends: says('{{other}} endet am {{closing_date}}.'),
  })
  backend = await openTestBackend({ AI_BASE_URL: model.url, AI_MODEL: 'small' })
})
afterAll(async () => {
  await backend.close()
  await model.close()
})

/**
 * Without marks the key is left out altogether, because spreading false adds nothing.
 */
const text = (words: string, ...marks: string[]): RichNode => ({
  type: 'text',
  text: words,
  ...(marks.length > 0 && { marks: marks.map((type) => ({ type })) }),
})
const field = (key: string): RichNode => ({ type: 'patternly_variable', attrs: { key } })
const p = (...content: RichNode[]): RichNode => ({ type: 'paragraph', content })
const heading = (words: string): RichNode => ({ type: 'heading', content: [text(words)] })

// Both sections have the same heading, so the first run has four lines but only three different
// ones.
it('translates sections whole, asks once for the same words, and shows which have changed since', async () => {
  const ann = await backend.user('ann')
  const workspaceId = await backend.workspace(ann)
  const body = {
    type: 'doc',
    content: [
      heading('Keep it'),
      p(text('{{company_name}} is silent.', 'bold')),
      heading('Keep it'),
      p(field('other'), text(' ends on {{closing_date}}.')),
    ],
  }
  const { data: template } = await ann.client
    .from('patternly_templates')
    .insert({ workspace_id: workspaceId, title: 'NDA', body_tiptap: body as never })
    .select()
    .single()
    .throwOnError()
  // No sectionIds are sent, so each run picks for itself the sections without a current
  // translation.
  const translate = async () =>
    (
      await ann.client.functions.invoke('patternly-translate', {
        body: { templateId: template.id, workspaceId, targetLocale: 'de' },
      })
    ).data
  const rows = async () =>
    (
      await ann.client
        .from('patternly_section_translations')
        .select('section_id, title, content')
        .order('section_id')
        .throwOnError()
    ).data
  // Three lines in one question: the last one came back without its fields.
  expect(await translate()).toEqual({ translated: 1, left: 1 })
  // Only the first section is stored. The numbered tag in the model's answer has become the bold
  // mark again.
  expect(await rows()).toEqual([
    {
      section_id: 'section-1',
      title: 'Geheimhaltung',
      content: [p(text('{{company_name}} schweigt.', 'bold'))],
    },
  ])
  expect(await translate()).toEqual({ translated: 1, left: 0 })
  expect((await rows())?.[1]?.content).toEqual([
    p(field('other'), text(' endet am {{closing_date}}.')),
  ])
  // Two runs, two questions: the second run had only the section that was left.
  expect(model.asked).toHaveLength(2)
  expect(await translate()).toEqual({ translated: 0, left: 0 })
  // The memory is the workspace's own, and its words count as used.
  const memory = await ann.client.from('versalo_translation_memory').select().throwOnError()
  // The second run needs “Keep it” again, as the title of the section that was left. That is the
  // one use counted here.
  expect(memory.data).toContainEqual(
    expect.objectContaining({
      source_text: 'Keep it',
      target_text: 'Geheimhaltung',
      usage_count: 1,
    }),
  )
})
