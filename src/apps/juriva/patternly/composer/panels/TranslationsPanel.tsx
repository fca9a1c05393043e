/*
 * Keeps translations of a template's sections, one row for each added language, and can turn a
 * language into a template of its own. The outer panel picks the row; the inner one joins
 * sections, stored translations and source marks by section id. A translation counts as fresh
 * while the mark stored with it equals the mark of the section's present words. That comparison
 * drives the number on the translate button and the badge on each section. Unsaved words are saved
 * before translating, since the call sends only ids and the language.
 */
import { useQuery } from '@tanstack/react-query'
import { CheckCircle2, FilePlus2, Trash2 } from 'lucide-react'
import { useState } from 'react'
import { AiButton } from '#core/ai/AiButton.tsx'
import { AiNotice } from '#core/ai/AiNotice.tsx'
import { useAiCall } from '#core/ai/useAiCall.ts'
import type { Json } from '#core/data/client.ts'
import { callFunction } from '#core/data/functions.ts'
import { refreshTables, tableQuery } from '#core/data/queries.ts'
import { RichText } from '#core/richText/RichText.tsx'
import { Badge } from '#core/ui/Badge.tsx'
import { Button } from '#core/ui/Button.tsx'
import { Combobox } from '#core/ui/Combobox.tsx'
import { Field } from '#core/ui/Field.tsx'
import { IconButton } from '#core/ui/IconButton.tsx'
import { Input } from '#core/ui/Input.tsx'
import { Select } from '#core/ui/Select.tsx'
import { useBusy } from '#core/ui/useBusy.ts'
import { useDraft } from '#core/ui/useDraft.ts'
import type { RichNode } from '#lib/richText/document.ts'
import { sectionsToDoc, type TemplateSection } from '#lib/templates/sections.ts'
import { sourceMark } from '#lib/templates/sourceMark.ts'
import { plural } from '#lib/text.ts'
import { languageName, languageOptions } from '../../parts/choices.ts'
import { copyTemplate, type Template, templates } from '../../records/templates.ts'
import { locales, sectionTranslations, type TemplateLocale } from '../../records/translations.ts'
import type { PanelProps } from '../ComposerPanel.tsx'
import { templateViews } from '../templateKit.tsx'

/** The template in other languages. */
export function TranslationsPanel({ template, text, onOpen }: PanelProps) {
  const { rows } = locales.useList(template.id)
  const [locale, setLocale] = useState<string>()
  // Falls back to the first row when nothing was picked yet or when the picked language has been
  // deleted. With no rows at all it is undefined and the translation part is not rendered.
  const shown = rows.find((row) => row.locale === locale) ?? rows[0]
  // The template's own language and those already added are no longer offered, so a language can't
  // be picked twice from the list.
  const taken = new Set([template.primary_language, ...rows.map((row) => row.locale)])
  return (
    <>
      <Combobox
        aria-label="Add a language"
        placeholder="Add a language…"
        value={null}
        options={languageOptions
          .filter(({ value }) => !taken.has(value))
          .map(({ value, label }) => ({ value, text: String(label) }))}
        onValueChange={async (added) => {
          // The row is added before its language is selected. If adding fails, the selection stays
          // as it was. Until the new row turns up in the list, the first row is shown in its
          // place.
          await locales.add({
            template_id: template.id,
            workspace_id: template.workspace_id ?? '',
            locale: added,
          })
          setLocale(added)
        }}
      />
      {rows.length === 0 && (
        <p className="text-muted-foreground">
          It is written in {languageName(template.primary_language)}. Add a language to have its
          sections translated.
        </p>
      )}
      {rows.length > 1 && (
        <Select
          aria-label="Language"
          value={shown?.locale ?? null}
          onValueChange={setLocale}
          options={rows.map((row) => ({ value: row.locale, label: languageName(row.locale) }))}
        />
      )}
      {shown && (
        <Translation
          key={shown.id}
          template={template}
          sections={text.sections}
          row={shown}
          isSaved={!text.isDirty}
          save={text.save}
          onOpen={onOpen}
        />
      )}
    </>
  )
}

/**
 * The sections are the composer's current ones, which may be ahead of what is stored; isSaved says
 * whether they are, and save brings the two together.
 */
interface TranslationProps {
  template: Template
  sections: readonly TemplateSection[]
  row: TemplateLocale
  isSaved: boolean
  save: () => Promise<unknown>
  onOpen: (templateId: string) => void
}

const statuses = [
  { value: 'draft', label: 'Draft' },
  { value: 'in_review', label: 'In review' },
  { value: 'approved', label: 'Approved' },
] as const

/** What the template is called and said to be in that language, where its own words won't do. */
const overrides = [
  { key: 'title_override', label: 'Title', of: 'title', most: 300 },
  { key: 'summary_override', label: 'Summary', of: 'summary', most: 1000 },
  { key: 'description_override', label: 'Description', of: 'description', most: 5000 },
] as const

/**
 * The field is one of the keys in the table above, so only those columns can be written through
 * this component.
 */
interface OverrideProps {
  row: TemplateLocale
  field: (typeof overrides)[number]['key']
  label: string
  /** The template's own words. */
  usual: string
  most: number
}

/**
 * An empty input stands for no override: it is stored as null, and the template's own words show
 * as the placeholder. Null matters later, because the new template falls back to the original
 * summary and description only on null.
 */
function Override({ row, field, label, usual, most }: OverrideProps) {
  const draft = useDraft(row[field] ?? '', (text) =>
    locales.update({ id: row.id, [field]: text.trim() || null }),
  )
  return (
    <Field label={label} optional>
      <Input dir="auto" placeholder={usual} maxLength={most} {...draft} />
    </Field>
  )
}

/** By which each section knows its present words. */
const marksOf = (templateId: string, sections: readonly TemplateSection[]) =>
  tableQuery({
    key: ['patternly-source-marks', templateId, sections],
    tables: [],
    // Marks are computed from the sections and not read from a table, hence no tables to watch.
    // The sections are part of the key, so changed words lead to a new set of marks. All are
    // computed side by side and arrive together as one map from section id to mark.
    read: async () =>
      new Map(
        await Promise.all(
          sections.map(async (section) => [section.id, await sourceMark(section)] as const),
        ),
      ),
  })

/**
 * Mounted with the row's id as key, so switching the language starts over with fresh state:
 * drafts, busy flag and the result of the last call don't carry over to another language.
 */
function Translation({ template, sections, row, isSaved, save, onOpen }: TranslationProps) {
  const { data: done = [] } = useQuery(sectionTranslations(template.id, row.locale))
  const { data: marks } = useQuery(marksOf(template.id, sections))
  const [busy, run] = useBusy()
  // The order counts. Saving comes first so that the words on screen are stored before the
  // function is called, and a failed save stops the call. The language is read from the row, so
  // the argument passed to run is not used here.
  const call = useAiCall(async (_: string, signal) => {
    if (!isSaved) await save()
    const answer = await callFunction(
      'patternly-translate',
      {
        templateId: template.id,
        workspaceId: template.workspace_id ?? '',
        targetLocale: row.locale,
      },
      signal,
    )
    // Awaited before the answer is returned, so the call isn't finished until the refresh of the
    // translations is.
    await refreshTables(['patternly_section_translations'])
    return answer
  })
  const found = new Map(done.map((section) => [section.section_id, section]))
  // Without the check for undefined, a section with no translation would count as fresh while the
  // marks load, as undefined equals undefined. With it, nothing is fresh until the marks are
  // there.
  const isFresh = (id: string) => marks !== undefined && found.get(id)?.source === marks.get(id)
  // Counts sections never translated together with those whose source changed. Of 5 sections with
  // 3 translated, one of them from older words, 2 are fresh and 3 are open. At 0 the translate
  // button is disabled.
  const open = sections.filter(({ id }) => !isFresh(id)).length
  /** A template of its own, for documents in this language. */
  const take = () =>
    run(async () => {
      // Builds the whole body from the current sections, unsaved edits included. Each section
      // keeps its id and other fields and takes over the translated title and content. A section
      // without a translation keeps its original words, so the new template has no gaps, and an
      // outdated translation is used as it is.
      const body = sectionsToDoc(
        sections.map((section) => {
          const translated = found.get(section.id)
          return {
            ...section,
            title: translated?.title ?? section.title,
            content: (translated?.content as unknown as RichNode[]) ?? section.content,
          }
        }),
      )
      // As a copy it keeps its own fields, its writers, and from whom it was bought.
      const id = await copyTemplate(template.id, template.workspace_id ?? '', 'Template created')
      // Needs the id of the copy, so it comes second and overwrites the copied words. Without a
      // title override, "Lease" becomes "Lease" followed by the language's name in parentheses,
      // which tells it from the original. The copy's primary language and list of languages both
      // become this one language.
      await templates.update({
        id,
        title: row.title_override || `${template.title} (${languageName(row.locale)})`,
        summary: row.summary_override ?? template.summary,
        description: row.description_override ?? template.description,
        primary_language: row.locale,
        languages: [row.locale],
        body_tiptap: body as unknown as Json,
      })
      // Comes last, so the new template is opened only after its translated words are written. If
      // copying or updating throws, the composer stays where it is.
      onOpen(id)
    })
  return (
    <div className="flex flex-col gap-3">
      <div className="flex items-end gap-2">
        <Field label={`Status in ${languageName(row.locale)}`} className="flex-1">
          <Select
            options={[...statuses]}
            value={row.status}
            onValueChange={(status) => locales.update({ id: row.id, status })}
          />
        </Field>
        <IconButton
          icon={Trash2}
          label="Delete this translation"
          onClick={() => locales.remove(row.id)}
        />
      </div>
      {overrides.map(({ key, of, ...field }) => (
        <Override key={key} row={row} field={key} usual={template[of] ?? ''} {...field} />
      ))}
      <div className="flex flex-wrap items-center gap-2">
        <AiButton call={call} size="sm" disabled={open === 0} onClick={() => call.run(row.locale)}>
          {`Translate ${plural(open, 'section')}`}
        </AiButton>
        <Button size="sm" variant="outline" busy={busy} onClick={take}>
          <FilePlus2 aria-hidden /> Make it a template
        </Button>
      </div>
      <AiNotice>Sections can be translated by hand in a copy.</AiNotice>
      <AiNotice call={call} />
      {call.result && call.result.left > 0 && (
        <p className="text-muted-foreground text-xs">
          {plural(call.result.left, 'section')} came back without a field or its formatting. Try
          again.
        </p>
      )}
      <ol className="flex flex-col gap-2">
        {sections.map((section) => {
          // Missing for a section that was never translated, which shows its own title and the
          // open badge. One that exists is shown even when its source has changed, with a warning
          // in place of the check mark.
          const translated = found.get(section.id)
          return (
            <li key={section.id} className="rounded-lg border px-3 py-2">
              <p className="flex items-center gap-2 font-medium">
                <span dir="auto" className="min-w-0 flex-1 truncate">
                  {translated?.title || section.title || 'Untitled section'}
                </span>
                {translated ? (
                  isFresh(section.id) ? (
                    <CheckCircle2 aria-label="Translated" className="size-4 text-success" />
                  ) : (
                    <Badge tone="warning">Source changed</Badge>
                  )
                ) : (
                  <Badge>Open</Badge>
                )}
              </p>
              {translated && (
                <RichText
                  content={{ type: 'doc', content: translated.content as unknown as RichNode[] }}
                  views={templateViews}
                  className="mt-1 max-h-40 overflow-y-auto text-xs"
                />
              )}
            </li>
          )
        })}
      </ol>
    </div>
  )
}
