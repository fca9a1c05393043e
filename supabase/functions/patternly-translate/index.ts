/*
 * Translates sections of a template into one language and stores those that are complete. Each
 * section gets a mark made from its present content; a stored translation with the same mark is up
 * to date. The distinct lines of all wanted sections go out in one list, and a map from line to
 * answer puts them back in place. Sections with a line missing are counted as left, and stay
 * wanted for a later call.
 */
import { z } from 'zod'
import type { RichDocument } from '#lib/richText/document.ts'
import { docToSections } from '#lib/templates/sections.ts'
import { sourceMark } from '#lib/templates/sourceMark.ts'
import { linesIn, withLines } from '#lib/templates/taggedText.ts'
import { dataOf } from '../_shared/dataOf.ts'
import type { FunctionHost } from '../_shared/host.ts'
import { readBody } from '../_shared/readBody.ts'
import { Refusal, reply } from '../_shared/reply.ts'
import { requireWorkspaceRole } from '../_shared/rights/access.ts'
import { caller } from '../_shared/rights/caller.ts'
import { translateTexts } from '../_shared/translation/translateTexts.ts'

export const body = z.object({
  templateId: z.uuid(),
  workspaceId: z.uuid(),
  targetLocale: z.string().regex(/^[A-Za-z-]{2,20}$/),
  /** Without these, every section that has no translation of its present words. */
  sectionIds: z.array(z.string().max(100)).max(500).optional(),
})

/** Translates the sections of a template, and keeps those of which every line came back whole. */
export default async function translate(request: Request, host: FunctionHost) {
  const person = await caller(request, host)
  const { templateId, workspaceId, targetLocale, sectionIds } = await readBody(request, body)
  await requireWorkspaceRole(person, workspaceId, 'editor')
  const place = { template_id: templateId, workspace_id: workspaceId }
  const template = dataOf(
    await person.db
      .from('patternly_templates')
      .select('primary_language, body_tiptap')
      .match({ id: templateId, workspace_id: workspaceId })
      .maybeSingle(),
  )
  if (!template) throw new Refusal(404, 'not_found', 'This template no longer exists.')
  const known = dataOf(
    await person.db
      .from('patternly_section_translations')
      .select('section_id, source')
      .match({ ...place, locale: targetLocale }),
  )
  const sections = await Promise.all(
    docToSections(template.body_tiptap as unknown as RichDocument).map(async (section) => ({
      ...section,
      source: await sourceMark(section),
    })),
  )
  const isKnown = new Set(known.map(({ section_id, source }) => `${section_id} ${source}`))
  // Sections that are asked for by id are translated again even if they are up to date. Otherwise
  // a changed section is picked because its new mark isn't among the stored pairs.
  const wanted = sections.filter(({ id, source }) =>
    sectionIds ? sectionIds.includes(id) : !isKnown.has(`${id} ${source}`),
  )
  // The set lets a line that stands in several places be asked for once: two sections titled “Keep
  // it” with one line each give three texts, not four. Blank lines are left out.
  const texts = [
    ...new Set(
      wanted.flatMap(({ title, content }) => [title, ...linesIn(content).map(({ text }) => text)]),
    ),
  ].filter((text) => text.trim())
  const answers = await translateTexts(host, {
    payer: { userId: person.user.id, app: 'juriva', workspaceId },
    from: template.primary_language,
    to: targetLocale,
    texts,
    domain: 'legal',
    signal: request.signal,
  })
  // Answers are matched to texts by position, so texts must not be reordered or filtered after it
  // was sent.
  const words = new Map(texts.map((text, i) => [text, answers[i]?.text]))
  // Blank lines were never sent and have no answer. Without this exception, a section that holds
  // one could never be stored.
  const isWhole = (text: string) => !text.trim() || words.get(text) !== undefined
  const done = wanted.filter(
    ({ title, content }) => isWhole(title) && linesIn(content).every(({ text }) => isWhole(text)),
  )
  if (done.length > 0) {
    // A newer translation replaces the one stored for the same section and language, together with
    // its mark.
    dataOf(
      await person.db.from('patternly_section_translations').upsert(
        done.map(({ id, source, title, content }) => ({
          ...place,
          locale: targetLocale,
          section_id: id,
          source,
          title: words.get(title) ?? title,
          content: withLines(content, (text) => words.get(text)) as never,
        })),
        { onConflict: 'template_id,locale,section_id' },
      ),
    )
  }
  return reply({ translated: done.length, left: wanted.length - done.length })
}
