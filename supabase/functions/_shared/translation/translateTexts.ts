import { z } from 'zod'
import { compareTags } from '#lib/localisation/tags.ts'
import { readList, readObject, readText } from '#lib/read.ts'
import { askModel } from '../ai/askModel.ts'
import type { Payer } from '../ai/spend.ts'
import { asService } from '../clients.ts'
import { dataOf } from '../dataOf.ts'
import type { FunctionHost } from '../host.ts'

export interface Place {
  /** "The state of a door": whatever tells what the text means there. */
  about: string
  /** The same words mean another thing elsewhere, so the memory, which knows words alone, can't answer. */
  decides: boolean
}

interface Wish {
  payer: Payer & { workspaceId: string }
  /** Language codes, such as "en" and "pt-BR". */
  from: string
  to: string
  /** Sentences or paragraphs. Formatting stands in them as tags: "Read <1>this</1>, {{client_name}}." */
  texts: readonly string[]
  /** What is known of the place of each text, in the same order. */
  places?: readonly (Place | undefined)[]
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

/** "{count, plural, one{# file} other{# files}}" */
const hasChoice = /\{\s*\w+\s*,\s*(?:plural|selectordinal)\s*,/

const languages = new Intl.DisplayNames('en', { type: 'language' })

/**
 * Translates texts, each in its place: from the workspace's memory where it knows the very words, else by the model of
 * the settings. What is new is remembered. A text whose tags or fields got lost on the way is left out.
 */
export async function translateTexts(
  host: FunctionHost,
  { payer, from, to, texts, places = [], domain, projectId, terms = [], signal }: Wish,
): Promise<(Translated | undefined)[]> {
  const db = asService(host)
  const place = { p_workspace_id: payer.workspaceId, p_from: from, p_to: to }
  const asked = texts.map((text, i): Asked => {
    const { about, decides = false } = places[i] ?? {}
    return { text, about, decides, key: decides ? `${text}\n\n${about}` : text }
  })
  const wanted = [
    ...new Map(asked.filter(({ text }) => text.trim()).map((each) => [each.key, each])).values(),
  ]
  const p_texts = [...new Set(wanted.map(({ text }) => text))]
  const recalled = dataOf(await db.rpc('recall_translations', { ...place, p_texts }))
  const remembered = new Map(
    readList(recalled)
      .map(readObject)
      .map((pair) => [readText(pair.source, ''), readText(pair.target, '')]),
  )
  const known = new Map<string, Translated>()
  for (const { text, decides } of wanted) {
    const target = remembered.get(text)
    if (target !== undefined && !decides) known.set(text, { text: target, by: 'memory' })
  }
  for (const part of parts(wanted.filter(({ key }) => !known.has(key)))) {
    const { translations } = await askModel(host, {
      payer,
      task: `Translate each text from ${languages.of(from)} into ${languages.of(to)}, in the same order and number. Tags such as <1>…</1> and <2/> stand for formatting, and {{names}}, {names} and %s for fields: keep all of them as they are, around the words they belong to. Add and leave out nothing.${part.some(({ text }) => hasChoice.test(text)) ? ' Of {n, plural, one {…} other {…}} translate only the words in the inner braces, with a form for each kind of number that the language has.' : ''}${part.some(({ about }) => about) ? ' What stands in "about" tells where a text is used, what it means there or for which numbers it is written. It helps to choose the words and is not translated. "elsewhere" is how the same words were translated in another place: keep to it where it fits.' : ''}`,
      input: [
        ...(terms.length
          ? [
              `Use these terms:\n${terms.map((term) => `${term.source} = ${term.target}`).join('\n')}`,
            ]
          : []),
        JSON.stringify(
          part.map(({ text, about }) =>
            about ? { text, about, elsewhere: remembered.get(text) } : text,
          ),
        ),
      ],
      answer: z.object({ translations: z.array(z.string()).length(part.length) }),
      signal,
    })
    const pairs = part.flatMap((each, i) => {
      const target = translations[i]?.trim()
      return target && compareTags(each.text, target).valid ? [{ ...each, target }] : []
    })
    for (const { key, target } of pairs) known.set(key, { text: target, by: 'model' })
    dataOf(
      await db.rpc('remember_translations', {
        ...place,
        p_pairs: pairs
          .filter(({ decides }) => !decides)
          .map(({ text, target }) => ({ source: text, target })),
        p_user_id: payer.userId,
        p_domain: domain,
        p_project_id: projectId,
      }),
    )
  }
  return asked.map(({ text, key }) => (text.trim() ? known.get(key) : { text, by: 'memory' }))
}

interface Asked {
  text: string
  about?: string
  decides: boolean
  /** What shares one translation. */
  key: string
}

function parts(texts: readonly Asked[]): Asked[][] {
  const all: Asked[][] = []
  let letters = mostAtOnce
  for (const each of texts) {
    const length = each.text.length + (each.about?.length ?? 0)
    if (letters + length > mostAtOnce) {
      all.push([])
      letters = 0
    }
    all.at(-1)!.push(each)
    letters += length
  }
  return all
}
