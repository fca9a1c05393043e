import { z } from 'zod'
import { dataOf } from '../_shared/dataOf.ts'
import type { FunctionHost } from '../_shared/host.ts'
import { readBody } from '../_shared/readBody.ts'
import { Refusal, reply } from '../_shared/reply.ts'
import { requireWorkspaceRole } from '../_shared/rights/access.ts'
import { caller } from '../_shared/rights/caller.ts'
import { placeOf } from '../_shared/translation/placeOf.ts'
import { translateTexts } from '../_shared/translation/translateTexts.ts'

const language = z.string().regex(/^[A-Za-z-]{2,20}$/)

export const body = z.object({
  segments: z
    .array(
      z.object({
        id: z.uuid(),
        source_text: z.string().max(100_000),
        context_before: z.string().nullish(),
        context_after: z.string().nullish(),
      }),
    )
    .min(1)
    .max(20),
  sourceLang: language,
  targetLang: language,
  /** Words with the translation that they must have. */
  glossaryTerms: z
    .array(z.object({ source: z.string(), target: z.string() }))
    .max(200)
    .optional(),
  domain: z.string().max(100).optional(),
})

/** Proposes translations of some segments. They are stored by whoever takes them. */
export default async function translate(request: Request, host: FunctionHost) {
  const person = await caller(request, host)
  const { segments, sourceLang, targetLang, glossaryTerms, domain } = await readBody(request, body)
  const ids = segments.map(({ id }) => id)
  const found = dataOf(
    await person.db
      .from('versalo_segments')
      .select('id, tags, versalo_translations(workspace_id, project_id)')
      .in('id', ids),
  )
  const places = found.flatMap(({ versalo_translations: place }) => (place ? [place] : []))
  const [place] = places
  // One workspace pays, and it is that of the segments.
  if (
    !place ||
    places.length < new Set(ids).size ||
    places.some((each) => each.workspace_id !== place.workspace_id)
  ) {
    throw new Refusal(404, 'not_found', 'These segments no longer exist.')
  }
  await requireWorkspaceRole(person, place.workspace_id, 'editor')
  const tags = new Map(found.map((each) => [each.id, each.tags]))
  const answers = await translateTexts(host, {
    payer: { userId: person.user.id, app: 'versalo', workspaceId: place.workspace_id },
    from: sourceLang,
    to: targetLang,
    texts: segments.map(({ source_text }) => source_text),
    places: segments.map((segment) =>
      placeOf(segment.source_text, { ...segment, tags: tags.get(segment.id) }),
    ),
    terms: glossaryTerms,
    domain,
    projectId: place.project_id,
    signal: request.signal,
  })
  return reply({
    translations: segments.flatMap(({ id }, i) =>
      answers[i] ? [{ id, translation: answers[i].text }] : [],
    ),
  })
}
