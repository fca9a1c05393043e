/*
 * Walks once through a form and lists its texts with the keys they are translated under: the
 * form's title and description, the words of buttons and messages, then the questions in order.
 * Every text goes through `add`, which drops empty ones and keys already listed, so the first text
 * under a key wins.
 */
import { columnEntries, keysOf, optionEntries, rowEntries } from './entries.ts'
import type { FormQuestion } from './form.ts'
import { playerWords } from './playerWords.ts'
import { typeWords } from './questionTypes.ts'
import { buttonNames, messageNames, stringKeys } from './strings.ts'

/** Texts that a visitor can see, and under which key each is translated. */
export interface TranslatableString {
  key: string
  /** In the form's own language. */
  defaultValue: string
  /** Where it is shown. */
  context: string
}

/** Everything of a form that can be translated, in the order in which people meet it. */
export function collectTranslatableStrings(
  questions: readonly FormQuestion[],
  title: string,
  description: string | null | undefined,
  language = 'en',
): TranslatableString[] {
  const words = playerWords(language)
  const found: TranslatableString[] = []
  // An empty text doesn't take its key, so a later one may still fill it. A stored 0 counts as
  // empty too; other values become strings.
  const add = (key: string, text: unknown, context: string) => {
    const isKnown = found.some((string) => string.key === key)
    if (text && !isKnown) found.push({ key, defaultValue: String(text), context })
  }
  add(stringKeys.formTitle, title, 'Form title')
  add(stringKeys.formDescription, description, 'Form description')
  for (const name of buttonNames) add(stringKeys.button(name), words[name], 'Button')
  for (const name of messageNames) add(stringKeys.message(name), words[name], 'Validation')
  for (const question of questions) {
    const { id, type, validation = {} } = question
    // The keys of welcome screens hold no question id, so all of them share one title and one
    // description.
    if (type === 'welcome') {
      add(stringKeys.welcomeTitle, question.title, 'Welcome screen')
      add(stringKeys.welcomeDescription, question.description, 'Welcome screen')
      continue
    }
    if (type === 'thankyou') {
      add(stringKeys.thanksTitle, question.title, 'Thank you screen')
      add(stringKeys.thanksDescription, question.description, 'Thank you screen')
      continue
    }
    const label = typeWords(type)
    for (const text of ['title', 'description', 'placeholder'] as const) {
      add(stringKeys.own(id, text), question[text], label)
    }
    const options = optionEntries(question)
    const rows = rowEntries(validation)
    const columns = columnEntries(validation)
    for (const [i, text] of options.texts.entries()) {
      // The index counts empty options too, which keeps text and key paired: of "A", "" and "C"
      // without stored keys, the last is listed under "C".
      add(stringKeys.option(id, keysOf(options)[i]!), text, `${label} option`)
    }
    if (Array.isArray(validation.matrixRows)) {
      for (const [i, text] of rows.texts.entries()) {
        add(stringKeys.row(id, keysOf(rows)[i]!), text, `${label} row`)
      }
    }
    if (Array.isArray(validation.matrixColumns)) {
      for (const [i, text] of columns.texts.entries()) {
        add(stringKeys.column(id, keysOf(columns)[i]!), text, `${label} column`)
      }
    }
    for (const text of ['startLabel', 'midLabel', 'endLabel'] as const) {
      add(stringKeys.own(id, text), validation[text], `${label} label`)
    }
  }
  return found
}
