import type { FormQuestion, QuestionValidation } from './form.ts'
import { matrixColumnsOf, matrixRowsOf } from './form.ts'

/**
 * Options, rows and columns are stored as texts, and each has a key that outlasts its text and its place: what was
 * translated, and what people answered before, stays with it.
 */
export interface Entries {
  texts: readonly string[]
  keys?: readonly string[]
}

/** Texts from elsewhere have no keys, and are their own. */
export const keysOf = ({ texts, keys }: Entries): readonly string[] =>
  keys?.length === texts.length ? keys : texts

const newKey = () => crypto.randomUUID().slice(0, 8)

type Change = (entries: Entries) => Required<Entries>

export const renamed =
  (position: number, text: string): Change =>
  (entries) => ({ texts: entries.texts.with(position, text), keys: keysOf(entries) })

export const removed =
  (position: number): Change =>
  (entries) => ({
    texts: entries.texts.toSpliced(position, 1),
    keys: keysOf(entries).toSpliced(position, 1),
  })

/** A new one never gets the key of an earlier one, whatever it is called. */
export const added =
  (text: string): Change =>
  (entries) => ({ texts: [...entries.texts, text], keys: [...keysOf(entries), newKey()] })

export const moved =
  (from: number, to: number): Change =>
  (entries) => {
    const move = (list: readonly string[]) => list.toSpliced(from, 1).toSpliced(to, 0, list[from]!)
    return { texts: move(entries.texts), keys: move(keysOf(entries)) }
  }

export const optionEntries = ({ options = [], optionKeys }: FormQuestion): Entries => ({
  texts: options,
  keys: optionKeys,
})

export const rowEntries = (validation: QuestionValidation = {}): Entries => ({
  texts: matrixRowsOf(validation),
  keys: validation.matrixRowKeys,
})

export const columnEntries = (validation: QuestionValidation = {}): Entries => ({
  texts: matrixColumnsOf(validation),
  keys: validation.matrixColumnKeys,
})

/** The pictures of a question's options, by their keys. Older forms have them by the texts. */
export function picturesOf(question: FormQuestion): Record<string, string> {
  const { optionImages = {}, pictureChoiceImages = {} } = question.validation ?? {}
  const entries = optionEntries(question)
  const found = keysOf(entries).flatMap((key, i) => {
    const image = optionImages[key] ?? pictureChoiceImages[entries.texts[i]!]
    return image ? [[key, image]] : []
  })
  return Object.fromEntries(found)
}

/** The question with the picture of one option, whose key it has from then on. */
export function withPicture(question: FormQuestion, key: string, address: string): FormQuestion {
  const { pictureChoiceImages: _, ...validation } = question.validation ?? {}
  return {
    ...question,
    optionKeys: [...keysOf(optionEntries(question))],
    validation: { ...validation, optionImages: { ...picturesOf(question), [key]: address } },
  }
}

/** What a change of its options makes of a question. A picture stays with its option, whatever that is called. */
export function withOptions(question: FormQuestion, change: Change): Partial<FormQuestion> {
  const after = change(optionEntries(question))
  const options = { options: [...after.texts], optionKeys: [...after.keys] }
  const kept = Object.entries(picturesOf(question)).filter(([key]) => after.keys.includes(key))
  const { optionImages, pictureChoiceImages, ...validation } = question.validation ?? {}
  if (!optionImages && !pictureChoiceImages) return options
  return { ...options, validation: { ...validation, optionImages: Object.fromEntries(kept) } }
}

export function withRows(validation: QuestionValidation, change: Change): QuestionValidation {
  const { texts, keys } = change(rowEntries(validation))
  return { ...validation, matrixRows: [...texts], matrixRowKeys: [...keys] }
}

export function withColumns(validation: QuestionValidation, change: Change): QuestionValidation {
  const { texts, keys } = change(columnEntries(validation))
  return { ...validation, matrixColumns: [...texts], matrixColumnKeys: [...keys] }
}
