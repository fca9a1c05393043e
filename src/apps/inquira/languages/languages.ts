import { supabase } from '#core/data/client.ts'
import { callDatabase } from '#core/data/functions.ts'
import { inParts } from '#core/data/inParts.ts'
import { tableQuery } from '#core/data/queries.ts'
import { write } from '#core/data/write.ts'
import type { LanguageOption } from '#lib/forms/languages.ts'

/** In which languages the reader's own forms are offered, and what is translated. */
export const offeredLanguages = (workspaceId: string | undefined) =>
  tableQuery({
    key: ['inquira-languages', workspaceId ?? null],
    tables: ['inquira_form_languages', 'inquira_translations', 'inquira_forms'],
    enabled: Boolean(workspaceId),
    read: async () =>
      (await callDatabase('inquira_languages', { p_workspace_id: workspaceId! })) ?? [],
  })

const changes = ['inquira_form_languages', 'inquira_translations'] as const
const rowsOf = () => supabase.from('inquira_form_languages')

export const addToForms = (
  formIds: readonly string[],
  { code, name, nativeName }: LanguageOption,
) =>
  write({
    run: () =>
      inParts(formIds, (part) =>
        rowsOf()
          .upsert(
            part.map((form_id) => ({
              form_id,
              language_code: code,
              language_name: name,
              native_name: nativeName,
            })),
            { onConflict: 'form_id,language_code', ignoreDuplicates: true },
          )
          .select('id'),
      ),
    changes,
    success: `${name} added`,
  })

export const switchInForms = (formIds: readonly string[], code: string, is_active: boolean) =>
  write({
    run: () =>
      inParts(formIds, (part) =>
        rowsOf().update({ is_active }).eq('language_code', code).in('form_id', part).select('id'),
      ),
    changes,
  })

/** With all that was translated into it. */
export const removeFromForms = (formIds: readonly string[], code: string) =>
  write({
    run: () =>
      inParts(formIds, (part) =>
        rowsOf().delete().eq('language_code', code).in('form_id', part).select('id'),
      ),
    changes,
  })
