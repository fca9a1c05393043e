/*
 * Reads the languages a template has been translated into, and the translated sections for one of
 * them. The languages are records within a template, while the sections are only read here, one
 * locale at a time.
 */
import { type Row, supabase } from '#core/data/client.ts'
import { dataOf } from '#core/data/errors.ts'
import { tableQuery } from '#core/data/queries.ts'
import { defineRecords } from '#core/data/records.ts'

export type TemplateLocale = Row<'patternly_template_locales'>

export const locales = defineRecords({
  table: 'patternly_template_locales',
  key: 'ptn-template-locales',
  scope: 'template_id',
  order: [['locale', 'asc']],
  messages: { removed: 'Translation deleted' },
})

export type SectionTranslation = Row<'patternly_section_translations'>

/**
 * Waits until a locale is chosen. Each locale has its own cache entry, so switching back can reuse
 * what was read.
 */
export const sectionTranslations = (templateId: string, locale: string | undefined) =>
  tableQuery<SectionTranslation[]>({
    key: ['ptn-section-translations', templateId, locale ?? null],
    tables: ['patternly_section_translations'],
    enabled: Boolean(locale),
    read: async () =>
      dataOf(
        await supabase
          .from('patternly_section_translations')
          .select()
          .match({ template_id: templateId, locale })
          .order('section_id')
          .limit(1000),
      ) ?? [],
  })
