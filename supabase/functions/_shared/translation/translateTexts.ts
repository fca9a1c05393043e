import { z } from 'zod'
import { compareTags } from '#lib/localisation/tags.ts'
import { readList, readObject, readText } from '#lib/read.ts'
import { askModel } from '../ai/askModel.ts'
import type { Payer } from '../ai/spend.ts'
import { asService } from '../clients.ts'
import { dataOf } from '../dataOf.ts'
import type { FunctionHost } from '../host.ts'

interface Wish {
  payer: Payer & { workspaceId: string }
  /** Language codes, such as "en" and "pt-BR". */
  from: string
  to: string
  /** Sentences or paragraphs. Formatting stands in them as tags: "Read <1>this</1>, {{client_name}}." */
  texts: readonly string[]
  /** What the texts are about, which the memory keeps with them. */
  domain?: string
  projectId?: string
  /** Words with the translation that they must have. */
  terms?: readonly { source: string; target: string }[]
  signal: AbortSignal
}

export interface Translated {
  text: string
  /** Where it comes from: what was translated before, or a model just now. */
  by: 'memory' | 'model'
}

/** About so many letters go to the model at once: short enough to be answered whole. */
const mostAtOnce = 6000

const languages = new Intl.DisplayNames('en', { type: 'language' })

/**
 * Translates texts, each in its place: from the workspace's memory where it knows the very words, else by the model of
 * the settings. What is new is remembered. A text whose tags or fields got lost on the way is left out.
 */
export async function translateTexts(
  host: FunctionHost,
  { payer, from, to, texts, domain, projectId, terms = [], signal }: Wish,
): Promise<(Translated | undefined)[]> {
  const db = asService(host)
  const place = { p_workspace_id: payer.workspaceId, p_from: from, p_to: to }
  const wanted = [...new Set(texts.filter((text) => text.trim()))]
  const known = new Map<string, Translated>()
  const recalled = dataOf(await db.rpc('recall_translations', { ...place, p_texts: wanted }))
  for (const pair of readList(recalled).map(readObject)) {
    known.set(readText(pair.source, ''), { text: readText(pair.target, ''), by: 'memory' })
  }
  for (const part of parts(wanted.filter((text) => !known.has(text)))) {
    const { translations } = await askModel(host, {
      payer,
      task: `Translate each text from ${languages.of(from)} into ${languages.of(to)}, in the same order and number. Tags such as <1>…</1> and <2/> stand for formatting, and {{names}}, {names} and %s for fields: keep all of them as they are, around the words they belong to. Add and leave out nothing.`,
      input: [
        ...(terms.length
          ? [
              `Use these terms:\n${terms.map((term) => `${term.source} = ${term.target}`).join('\n')}`,
            ]
          : []),
        JSON.stringify(part),
      ],
      answer: z.object({ translations: z.array(z.string()).length(part.length) }),
      signal,
    })
    const pairs = part.flatMap((source, i) => {
      const target = translations[i]?.trim()
      return target && compareTags(source, target).valid ? [{ source, target }] : []
    })
    for (const { source, target } of pairs) known.set(source, { text: target, by: 'model' })
    dataOf(
      await db.rpc('remember_translations', {
        ...place,
        p_pairs: pairs,
        p_user_id: payer.userId,
        p_domain: domain,
        p_project_id: projectId,
      }),
    )
  }
  return texts.map((text) => (text.trim() ? known.get(text) : { text, by: 'memory' }))
}

function parts(texts: readonly string[]): string[][] {
  const all: string[][] = []
  let letters = mostAtOnce
  for (const text of texts) {
    if (letters + text.length > mostAtOnce) {
      all.push([])
      letters = 0
    }
    all.at(-1)!.push(text)
    letters += text.length
  }
  return all
}
