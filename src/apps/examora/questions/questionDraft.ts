import type { Json } from '#core/data/client.ts'
import { changesOf } from '#lib/changes.ts'
import { readTypedNumber, writeNumber } from '#lib/numericText.ts'
import type { QuestionDraft } from '../records/tests.ts'

type Option = NonNullable<QuestionDraft['options']>[number]

export const newOption = (label = '', is_correct = false): Option => ({ label, is_correct })

/** Of which types the answer is chosen from options. */
export const hasChoices = (type: string) =>
  ['multiple_choice', 'true_false', 'image_based'].includes(type)
export const isWritten = (type: string) => type === 'open_ended' || type === 'code'

/** What a question of a type begins with. */
export function optionsFor(type: string): Option[] {
  if (type === 'true_false') return [newOption('True'), newOption('False')]
  if (type === 'numeric') return [newOption('', true)]
  if (type === 'matrix') return [newOption('', true), newOption('', true)]
  if (type === 'ranking') return [newOption(), newOption(), newOption()]
  if (type === 'multiple_choice')
    return [newOption('', true), newOption(), newOption(), newOption()]
  return []
}

export const newQuestion = (type = 'multiple_choice'): QuestionDraft => ({
  type,
  content: { text: '', ...(type === 'matrix' && { columns: ['Yes', 'No'] }) },
  points: 1,
  explanation: '',
  options: optionsFor(type),
})

/** Another type, with what was written as far as that fits. */
export function withType(draft: QuestionDraft, type: string): QuestionDraft {
  const fresh = newQuestion(type)
  const keeps = hasChoices(draft.type) && type !== 'true_false' && hasChoices(type)
  return {
    ...draft,
    type,
    content: { ...fresh.content, text: draft.content.text ?? '' },
    options: keeps ? draft.options : fresh.options,
  }
}

export const textIn = (value: Json | undefined): string => (typeof value === 'string' ? value : '')
export const listIn = (value: Json | undefined): string[] =>
  Array.isArray(value) ? value.map(String) : []

/** What has to be there before anybody can be asked, in words for its writer. */
export function problemOf({ type, content, options = [] }: QuestionDraft): string | undefined {
  if (!textIn(content.text).trim()) return 'Write the question.'
  const filled = options.filter(({ label }) => label.trim())
  if (hasChoices(type) && options.length > 0) {
    if (filled.length < 2) return 'Give at least two answers to choose from.'
    if (!filled.some(({ is_correct }) => is_correct)) return 'Tick the right answer.'
  }
  if (type === 'numeric') {
    const [right] = options
    if (!right?.label.trim()) return 'Enter the right number.'
  }
  if (type === 'matrix') {
    if (listIn(content.columns).length < 2) return 'Give at least two columns.'
    if (filled.length === 0 || filled.some(({ solution }) => !solution))
      return 'Choose the right column of each row.'
  }
  if (type === 'ranking' && filled.length < 2) return 'Give at least two entries to put in order.'
  return undefined
}

/** A stored question as people edit it: with its numbers as the workspace writes them, which is how they are read again. */
export function shownDraft(draft: QuestionDraft, locale: string): QuestionDraft {
  if (draft.type !== 'numeric') return draft
  const number = (text: string) => writeNumber(text, locale, { grouped: false })
  return {
    ...draft,
    options: draft.options?.map((option) => ({
      ...option,
      label: number(option.label),
      solution: option.solution && number(option.solution),
    })),
  }
}

/** A question as it is stored: without empty options, and its numbers in one form. */
export function storedDraft(draft: QuestionDraft, locale: string): QuestionDraft {
  const options = (draft.options ?? []).filter(({ label }) => label.trim())
  const number = (text: string) =>
    readTypedNumber(text, locale, { decimals: true, negative: true }).number || text.trim()
  return {
    ...draft,
    explanation: draft.explanation?.trim() || null,
    options: options.map((option) => ({
      ...option,
      label: draft.type === 'numeric' ? number(option.label) : option.label.trim(),
      solution:
        draft.type === 'numeric' && option.solution ? number(option.solution) : option.solution,
      is_correct: draft.type === 'matrix' || draft.type === 'ranking' || option.is_correct,
    })),
  }
}

/**
 * What is stored of a question: a new one as a whole, and of another what its writer changed since they opened it. So a
 * colleague's work on the rest of it stays.
 */
export function changedDraft(draft: QuestionDraft, opened: readonly QuestionDraft[]) {
  const before = draft.id && opened.find(({ id }) => id === draft.id)
  if (!draft.id || !before) return draft
  const changes = changesOf(before, draft)
  // Named, in case a colleague has deleted it.
  return { id: draft.id, ...(changes && { ...changes, called: textIn(draft.content.text) }) }
}

/** Where a row's right column stands once there are more or fewer of them; nowhere if it is gone. */
export function movedPlace(
  place: string | null | undefined,
  before: readonly string[],
  now: readonly string[],
): string | null {
  if (!place || before.length === now.length) return place || null
  const found = now.indexOf(before[Number(place)] ?? '')
  return found < 0 ? null : String(found)
}
