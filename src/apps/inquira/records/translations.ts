/*
 * Reads and changes a form's further languages and the texts translated into them. They lie in two
 * tables, one with a row for each language and one with a row for each language and string key.
 * formTexts reads both and turns the rows into lookups by language code, then by string key. The
 * other calls change the tables through write and name the tables concerned, among them at least
 * one that formTexts reads. A translation is stored with the text it was made from, so callers
 * hand in originals under the same string keys, in the shape that originalsOf builds.
 */
import { supabase } from '#core/data/client.ts'
import { dataOf } from '#core/data/errors.ts'
import { tableQuery } from '#core/data/queries.ts'
import { readAll } from '#core/data/readAll.ts'
import { write } from '#core/data/write.ts'
import type { TranslatableString } from '#lib/forms/collectStrings.ts'
import { languageOf } from '#lib/forms/languages.ts'

/** A form's further languages, with what was translated into each, by string key. */
export const formTexts = (formId: string) =>
  tableQuery({
    key: ['inquira-translations', formId],
    tables: ['inquira_translations', 'inquira_form_languages'],
    read: async (signal) => {
      // Both reads run side by side. The translations are read range by range, and the order by
      // language and string key keeps the ranges steady; without it a row could turn up in two
      // ranges or in none.
      const [languages, rows] = await Promise.all([
        supabase
          .from('inquira_form_languages')
          .select()
          .eq('form_id', formId)
          .order('created_at')
          .order('id')
          .abortSignal(signal),
        readAll((from, to) =>
          supabase
            .from('inquira_translations')
            .select()
            .eq('form_id', formId)
            .order('language_code')
            .order('string_key')
            .range(from, to)
            .abortSignal(signal),
        ),
      ])
      // A language into which nothing was translated has no entry here, so its code is missing
      // from changedAt, translations and originals although it stands in languages.
      const byLanguage = Map.groupBy(rows, ({ language_code }) => language_code)
      // Builds one lookup for each language: a row with code 'de', key 'title' and text 'Hallo'
      // ends up as { de: { title: 'Hallo' } }.
      const inEach = <Value>(read: (row: (typeof rows)[number]) => Value) =>
        Object.fromEntries(
          [...byLanguage].map(([code, texts]) => [
            code,
            Object.fromEntries(texts.map((row) => [row.string_key, read(row)])),
          ]),
        )
      // The times in changedAt are compared as text, so the newest stands last as long as they
      // share one format and time zone.
      return {
        languages: dataOf(languages) ?? [],
        /** When each language was last worked on. */
        changedAt: Object.fromEntries(
          [...byLanguage].map(([code, texts]) => [
            code,
            texts
              .map(({ updated_at }) => updated_at)
              .sort()
              .at(-1),
          ]),
        ),
        translations: inEach(({ string_value }) => string_value),
        /** What each was translated from, where that is known. */
        originals: inEach(({ original }) => original),
      }
    },
  })

/** A form's texts by their string keys, to be kept with their translations. */
export const originalsOf = (strings: readonly TranslatableString[]): Record<string, string> =>
  Object.fromEntries(strings.map(({ key, defaultValue }) => [key, defaultValue]))

/** A language with what was translated into it, as a file has it. */
export interface WrittenLanguage {
  code: string
  isActive: boolean
  /**
   * Under the same string keys as the originals that are handed to bringLanguages.
   */
  texts: Record<string, string>
}

/** Gives a new form the languages of the file that it came from. */
export const bringLanguages = (
  form_id: string,
  languages: readonly WrittenLanguage[],
  originals: Readonly<Record<string, string>>,
) =>
  write({
    run: async () => {
      // One after the other, since they are shown in the order in which they came.
      for (const { code, isActive, texts } of languages) {
        const { name, nativeName } = languageOf(code)
        // No created_at is sent along, and formTexts sorts by it, so the order of these inserts
        // becomes the order shown. The names come from languageOf, as the file carries the code
        // alone.
        dataOf(
          await supabase.from('inquira_form_languages').insert({
            form_id,
            language_code: code,
            language_name: name,
            native_name: nativeName,
            is_active: isActive,
          }),
        )
        // With the texts { a: 'Ja', b: 'Nein' } and the originals { a: 'Yes' }, the row for a
        // keeps 'Yes' and the row for b keeps null, which says that its source is not known.
        const rows = Object.entries(texts).map(([string_key, string_value]) => ({
          form_id,
          language_code: code,
          string_key,
          string_value,
          original: originals[string_key] ?? null,
        }))
        // A language without texts is still brought over, with its own row alone.
        if (rows.length > 0) dataOf(await supabase.from('inquira_translations').insert(rows))
      }
    },
    changes: ['inquira_form_languages', 'inquira_translations', 'inquira_forms'],
    failure: 'The translations in the file were not taken over',
  })

interface NewLanguage {
  formId: string
  languageCode: string
  languageName: string
  nativeName: string
}

/**
 * Adds a language that has no texts yet and gives back the row as it was stored. Whether it is
 * active is not sent, so that is left to the table's default.
 */
export const addFormLanguage = (language: NewLanguage) =>
  write({
    run: async () =>
      dataOf(
        await supabase
          .from('inquira_form_languages')
          .insert({
            form_id: language.formId,
            language_code: language.languageCode,
            language_name: language.languageName,
            native_name: language.nativeName,
          })
          .select()
          .single(),
      ),
    changes: ['inquira_form_languages', 'inquira_forms'],
    success: `${language.languageName} added`,
  })

/** With all that was translated into it. */
export const removeFormLanguage = (id: string) =>
  write({
    run: async () => {
      // A delete that matches no row is not an error to the database, so the ids of the deleted
      // rows are asked for; an empty list means that nothing was removed.
      const gone = dataOf(
        await supabase.from('inquira_form_languages').delete().eq('id', id).select('id'),
      )
      if (!gone?.length) throw new Error('You may not change this form, or the language is gone.')
    },
    changes: ['inquira_form_languages', 'inquira_translations', 'inquira_forms'],
  })

/**
 * Turns a language on or off and leaves its texts alone. Since single asks for exactly one row, an
 * id that matches none comes back as an error and not as a silent success.
 */
export const switchFormLanguage = (id: string, is_active: boolean) =>
  write({
    run: async () =>
      dataOf(
        await supabase
          .from('inquira_form_languages')
          .update({ is_active })
          .eq('id', id)
          .select()
          .single(),
      ),
    changes: ['inquira_form_languages', 'inquira_forms'],
  })

/** Saves texts by their string keys, with what they were translated from; with none, nothing is sent. */
export const saveTranslations = (
  formId: string,
  languageCode: string,
  translations: Readonly<Record<string, string>>,
  originals: Readonly<Record<string, string>>,
): Promise<void> => {
  // updated_at is set here because an upsert that meets an existing row changes just the columns
  // it is given, and formTexts takes changedAt from it. Keys that are not among the translations
  // keep their stored text.
  const rows = Object.entries(translations).map(([string_key, string_value]) => ({
    form_id: formId,
    language_code: languageCode,
    string_key,
    string_value,
    original: originals[string_key] ?? null,
    updated_at: new Date().toISOString(),
  }))
  // Leaves before write, so no table is reported as changed either.
  if (rows.length === 0) return Promise.resolve()
  return write({
    run: async () => {
      // The three columns together name one translation: saving 'title' in 'de' twice leaves one
      // row with the later text. The upsert needs a unique constraint on just these columns.
      dataOf(
        await supabase
          .from('inquira_translations')
          .upsert(rows, { onConflict: 'form_id,language_code,string_key' }),
      )
    },
    changes: ['inquira_translations', 'inquira_forms'],
  })
}
