/*
 * Defines the keys under which a form's texts are translated and applies translations to a
 * question. A translator wraps one language's texts and is handed to the function that copies a
 * question, which asks it for each text by key and source. The stored question isn't changed, and
 * a text without a translation keeps its source wording.
 */
import { columnEntries, keysOf, optionEntries, rowEntries } from './entries.ts'
import type { FormQuestion } from './form.ts'
import type { PlayerWords } from './playerWords.ts'

/**
 * Each of these names, and of the message names below, is also a key of `PlayerWords`.
 */
export const buttonNames = ['ok', 'next', 'submit', 'start', 'back'] as const
export const messageNames = ['required', 'invalidEmail', 'invalidUrl', 'invalidNumber'] as const

type OwnText = 'title' | 'description' | 'placeholder' | 'startLabel' | 'midLabel' | 'endLabel'

/** Options, rows and columns go by their lasting keys, so that a translation stays with its text when others move. */
export const stringKeys = {
  formTitle: 'form.title',
  formDescription: 'form.description',
  button: (name: string) => `button.${name}`,
  message: (name: string) => `validation.${name}`,
  welcomeTitle: 'welcome.title',
  welcomeDescription: 'welcome.description',
  thanksTitle: 'thankyou.title',
  thanksDescription: 'thankyou.description',
  own: (id: string, text: OwnText) => `question.${id}.${text}`,
  option: (id: string, key: string) => `question.${id}.option.${key}`,
  row: (id: string, key: string) => `question.${id}.row.${key}`,
  column: (id: string, key: string) => `question.${id}.column.${key}`,
}

/** Gives the translation under a key, or the source where there is none. */
export type Translate = (key: string, source: string) => string

/**
 * An empty translation counts as none, so the source shows instead of a blank.
 */
export const translator =
  (texts: Readonly<Record<string, string>> | undefined): Translate =>
  (key, source) =>
    texts?.[key] || source

/** A question as it is read in the chosen language. Its id, limits and pictures stay those of the stored one. */
export function translatedQuestion(question: FormQuestion, t: Translate): FormQuestion {
  // Welcome and thank-you screens have keys of their own without a question id, so several screens
  // of one kind in a form would share a translation. Everything else on them stays as stored.
  const { id, type, title, description, placeholder, validation } = question
  if (type === 'welcome' || type === 'thankyou') {
    const [own, more] =
      type === 'welcome'
        ? [stringKeys.welcomeTitle, stringKeys.welcomeDescription]
        : [stringKeys.thanksTitle, stringKeys.thanksDescription]
    return {
      ...question,
      title: t(own, title),
      ...(description && { description: t(more, description) }),
    }
  }
  // An empty or absent source is returned as it is, so a leftover translation can't bring back a
  // text that was removed.
  const own = (text: OwnText, source: string | undefined) =>
    source ? t(stringKeys.own(id, text), source) : source
  // Text and key are matched by place, and the result has the same length and order as the source.
  // The second option here is therefore still the second stored one; blank entries stay blank.
  const each = (
    { texts, keys }: ReturnType<typeof optionEntries>,
    keyOf: (id: string, key: string) => string,
  ) => texts.map((text, i) => (text ? t(keyOf(id, keysOf({ texts, keys })[i]!), text) : text))
  // Optional parts are spread in only where the question has them, so the copy doesn't gain empty
  // lists or labels. Both `validation` and the question are new objects, while parts that aren't
  // translated are shared with the stored one.
  return {
    ...question,
    title: own('title', title) ?? '',
    description: own('description', description),
    placeholder: own('placeholder', placeholder),
    ...(question.options && { options: each(optionEntries(question), stringKeys.option) }),
    ...(validation && {
      validation: {
        ...validation,
        ...(validation.matrixRows && { matrixRows: each(rowEntries(validation), stringKeys.row) }),
        ...(validation.matrixColumns && {
          matrixColumns: each(columnEntries(validation), stringKeys.column),
        }),
        ...(validation.startLabel !== undefined && {
          startLabel: own('startLabel', String(validation.startLabel)),
        }),
        ...(validation.midLabel !== undefined && {
          midLabel: own('midLabel', String(validation.midLabel)),
        }),
        ...(validation.endLabel !== undefined && {
          endLabel: own('endLabel', String(validation.endLabel)),
        }),
      },
    }),
  }
}

/**
 * A contact field that isn't listed here gets an empty word from the lookup below.
 */
const fieldWords: Record<string, keyof PlayerWords> = {
  first_name: 'firstName',
  last_name: 'lastName',
  email: 'email',
  phone: 'phone',
  company: 'company',
}

/** The player's own word for a contact field. */
export const fieldWord = (key: string, words: PlayerWords): string => words[fieldWords[key]!] ?? ''
