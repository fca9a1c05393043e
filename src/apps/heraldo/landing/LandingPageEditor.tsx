/*
 * Edits one landing page beside a live preview. Each change goes into a draft held by useEdits,
 * from which the sections are read anew at every render, so the list, the fields and the preview
 * show the same state. Children never alter a section themselves: they hand a new list or new
 * content upwards, and it lands in the draft in its stored form. Saving merges the draft with what
 * the record holds by then, and settles the draft afterwards.
 */
import { ExternalLink, PanelsTopLeft, Plus, X } from 'lucide-react'
import { useState } from 'react'
import { write } from '#core/data/write.ts'
import { useEdits } from '#core/frame/useEdits.ts'
import { CopyField } from '#core/programs/CopyField.tsx'
import { Button } from '#core/ui/Button.tsx'
import { Card } from '#core/ui/Card.tsx'
import { cn } from '#core/ui/cn.ts'
import { Field } from '#core/ui/Field.tsx'
import { IconButton } from '#core/ui/IconButton.tsx'
import { Input, Textarea } from '#core/ui/Input.tsx'
import { DropdownMenu, MenuItem } from '#core/ui/Menu.tsx'
import { Section } from '#core/ui/Page.tsx'
import { Select } from '#core/ui/Select.tsx'
import { SortableList } from '#core/ui/SortableList.tsx'
import { linkOf } from '#lib/marketing/emailHtml.ts'
import { mergeBlocks } from '#lib/marketing/mergeBlocks.ts'
import { type JsonObject, readText } from '#lib/read.ts'
import { PictureChoice } from '../assets/PictureChoice.tsx'
import { forms, previewFields, readStored } from '../forms/forms.ts'
import { OneRecord } from '../parts/OneRecord.tsx'
import { OpenHead } from '../parts/OpenHead.tsx'
import { useMarketing } from '../parts/useMarketing.ts'
import { customFields } from '../records/content.ts'
import { saveOver } from '../records/saveOver.ts'
import { LandingSections } from './LandingSections.tsx'
import { type Landing, landingAddress, landingSlug, sectionPalette } from './landingPages.ts'
import {
  itemsOf,
  type LandingSection,
  newSection,
  readSections,
  sampleIn,
  sectionFields,
  storedSections,
} from './sections.ts'

/** A landing page: its sections, what they say, and how it looks. */
export default function LandingPageView() {
  // The editor is keyed by the page's id below, so another page mounts a new one, and the chosen
  // section doesn't carry over.
  const { canEdit } = useMarketing()
  return (
    <OneRecord
      table="heraldo_landing_pages"
      icon={PanelsTopLeft}
      noun="landing page"
      list="landing-pages"
    >
      {(page) => <LandingPageEditor key={page.id} page={page} canEdit={canEdit} />}
    </OneRecord>
  )
}

/**
 * The types are kept as JSON text and the contents as a list, so only the types pass through
 * readStored before both are paired by place.
 */
const sectionsOf = ({ sections, contents }: Pick<Landing, 'sections' | 'contents'>) =>
  readSections(readStored(sections), contents)
/**
 * The way back from sectionsOf. It gives both columns at once, because writing one without the
 * other would pair contents with the wrong types.
 */
const stored = (sections: readonly LandingSection[]) =>
  storedSections(sections) as Pick<Landing, 'sections' | 'contents'>

/**
 * Holds the draft and the chosen section, and passes both down. Without the right to edit, the
 * fieldset disables the controls on the left, while the preview stays readable.
 */
function LandingPageEditor({ page, canEdit }: { page: Landing; canEdit: boolean }) {
  const { id, status, workspace_id } = page
  // Sections and contents are held as the record stores them, not as LandingSection objects, so
  // the draft has the same shape as the page it is compared and merged with.
  const { values, changed, opened, edit, settle } = useEdits(`page ${id}`, {
    name: page.name,
    slug: page.slug,
    sections: page.sections,
    contents: page.contents,
  })
  // The id is kept rather than the section itself, which is built anew at every render and would
  // soon be out of date.
  const [selectedId, setSelected] = useState<string>()
  // Only published forms can be chosen or previewed. A section that points to any other form shows
  // the preview's hint instead.
  const known = forms.useList(workspace_id).rows.filter((form) => form.status === 'published')
  const custom = customFields.useList(workspace_id).rows
  const sections = sectionsOf(values)
  // Undefined when nothing is chosen or the chosen section was removed; the fields then disappear
  // without the id having to be reset.
  const selected = sections.find((section) => section.id === selectedId)
  // Takes the complete new list, never a part of it, since both stored columns are replaced by
  // what it gives.
  const change = (next: readonly LandingSection[]) => edit(stored(next))

  // Saves the draft and, where next is given, sets the status in the same write, so a page can't
  // change its status while its edits are left behind.
  const save = async (next?: string) => {
    // Without edits there is nothing to save, but a new status alone still has to be written.
    if (!next && changed.length === 0) return
    // Narrows a record to name and slug, so that this merge leaves the sections alone; they need a
    // merge of their own, section by section.
    const head = ({ name, slug }: Pick<Landing, 'name' | 'slug'>) => ({ name, slug })
    // The slug is brought into shape only if it was edited. An untouched one is saved as it
    // stands, because reshaping it could change an address that is already in use. Emptied by
    // hand, it becomes “page”.
    const own = {
      name: values.name,
      slug: changed.includes('slug') ? landingSlug(values.slug) : values.slug,
    }
    // Each merge gets three states: as opened, as edited here, and as the record stands at saving.
    // Sections go in only if the contents changed, and that covers adding, removing and moving
    // too: every content carries its section's id, so moving the second section to the front
    // changes the contents as well as the types. The status comes last and isn't merged.
    await write({
      run: () =>
        saveOver('heraldo_landing_pages', id, (now, merge) => ({
          ...merge(head(opened), own, head(now)),
          ...(changed.includes('contents') &&
            stored(mergeBlocks(sectionsOf(opened), sections, sectionsOf(now), merge).blocks)),
          ...(next && { status: next }),
        })),
      changes: ['heraldo_landing_pages'],
    })
    // Comes after the awaited write, so that a write that throws leaves the draft unsettled.
    await settle('heraldo_landing_pages')
  }
  // Built from the saved page, not from the draft: while somebody types a new slug, the link still
  // shows the address as last saved.
  const address = landingAddress(page)

  return (
    <>
      <OpenHead
        name={page.name}
        status={status}
        hasChanges={changed.length > 0}
        isReady={sections.length > 0}
        sample={sampleIn(sections)}
        save={save}
      />
      <div className="grid grid-cols-1 items-start gap-6 lg:grid-cols-[22rem_minmax(0,1fr)]">
        <fieldset disabled={!canEdit} className="flex min-w-0 flex-col gap-5">
          {status === 'published' && (
            <div>
              <p className="flex items-center gap-2 font-medium">
                Online at
                <a
                  href={address}
                  target="_blank"
                  rel="noreferrer"
                  aria-label="Open the page"
                  className="finger-room"
                >
                  <ExternalLink aria-hidden className="size-4 text-muted-foreground" />
                </a>
              </p>
              <CopyField label="the address" value={address} />
            </div>
          )}
          <Field label="Name" help="Stands in the browser’s tab.">
            <Input value={values.name} onValueChange={(name) => edit({ name })} />
          </Field>
          <Field label="End of its address">
            <Input value={values.slug} onValueChange={(slug) => edit({ slug })} />
          </Field>
          <Section title="Sections">
            <LandingSectionList
              sections={sections}
              selectedId={selectedId}
              onSelect={setSelected}
              onChange={change}
            />
            <DropdownMenu
              trigger={
                <Button variant="outline" size="sm" className="w-fit">
                  <Plus aria-hidden /> Add a section
                </Button>
              }
            >
              {sectionPalette.map(({ type, label, icon }) => (
                <MenuItem
                  key={type}
                  icon={icon}
                  onClick={() => {
                    // The section is made once and used twice. A second call of newSection would
                    // draw another id, and the fields of the added section wouldn't open.
                    const added = newSection(type)
                    change([...sections, added])
                    setSelected(added.id)
                  }}
                >
                  {label}
                </MenuItem>
              ))}
            </DropdownMenu>
          </Section>
          {selected && (
            <SectionFields
              key={selected.id}
              workspaceId={workspace_id}
              section={selected}
              forms={known}
              onChange={(content) =>
                change(
                  sections.map((section) =>
                    section.id === selected.id ? { ...section, content } : section,
                  ),
                )
              }
            />
          )}
        </fieldset>
        <Card className="max-h-[80vh] overflow-y-auto p-0 lg:sticky lg:top-0">
          {sections.length > 0 ? (
            <LandingSections
              isPreview
              sections={sections}
              forms={known.map((form) => ({
                id: form.id,
                type: form.type,
                company: '',
                texts: form.texts,
                fields: previewFields(readStored(form.fields), custom),
              }))}
            />
          ) : (
            <p className="p-10 text-center text-muted-foreground">
              The page is empty. Add its first section.
            </p>
          )}
        </Card>
      </div>
    </>
  )
}

interface LandingSectionListProps {
  /**
   * Includes sections of unknown types, which the list must hand back with the others.
   */
  sections: readonly LandingSection[]
  selectedId: string | undefined
  onSelect: (id: string) => void
  /**
   * Gets the whole list in its new order or without the removed section.
   */
  onChange: (sections: LandingSection[]) => void
}

/** The sections of a page in their order. Types that nobody knows any more stay out of sight, and in place. */
export function LandingSectionList(props: LandingSectionListProps) {
  const { sections, selectedId, onSelect, onChange } = props
  // Undefined for a type outside the palette; the name given to the sortable list then falls back
  // to the type itself.
  const lookOf = (type: string) => sectionPalette.find((known) => known.type === type)
  return (
    <SortableList
      items={sections}
      itemId={({ id }) => id}
      itemName={({ type }) => lookOf(type)?.label ?? type}
      onReorder={onChange}
      className="gap-1.5"
    >
      {(section, handle) => {
        const look = lookOf(section.type)
        // Only the row is left out. The section is still among the items, so moving or removing
        // others doesn't drop it from the page.
        if (!look) return null
        const { icon: Icon, label } = look
        return (
          <div
            className={cn(
              'flex items-center gap-2 rounded-md border bg-card px-2 py-1.5',
              section.id === selectedId && 'border-ring',
            )}
          >
            {handle}
            <button
              type="button"
              aria-pressed={section.id === selectedId}
              onClick={() => onSelect(section.id)}
              className="flex min-w-0 flex-1 items-center gap-2 text-left"
            >
              <Icon aria-hidden className="size-4 text-muted-foreground" />
              <span>{label}</span>
              <span className="min-w-0 truncate text-muted-foreground text-xs">
                {readText(section.content.heading, '')}
              </span>
            </button>
            <IconButton
              icon={X}
              label={`Remove ${label}`}
              variant="ghost"
              size="icon-sm"
              onClick={() => onChange(sections.filter(({ id }) => id !== section.id))}
            />
          </div>
        )
      }}
    </SortableList>
  )
}

interface SectionFieldsProps {
  workspaceId: string
  section: LandingSection
  /**
   * The forms on offer, already narrowed to published ones by the editor.
   */
  forms: readonly { id: string; name: string }[]
  /**
   * Gets the whole content of the section, not just the field that changed.
   */
  onChange: (content: JsonObject) => void
}

/**
 * Draws the inputs that sectionFields lists for the type, so a new field of a known kind needs no
 * change here. It keeps no state: each value comes from the content and goes back through
 * onChange.
 */
function SectionFields({ workspaceId, section, forms: known, onChange }: SectionFieldsProps) {
  const { type, content } = section
  // Makes the setter for one key. The rest of the content is copied along, including its id and
  // keys without an input. It copies the content of this render, so two calls in one event would
  // keep only the second change.
  const set = (key: string) => (value: unknown) => onChange({ ...content, [key]: value })
  return (
    <Card className="flex flex-col gap-4">
      {sectionFields[type]?.fields.map(({ key, label, kind }) => {
        // Reads every field as text, which suits all kinds but the items; those are read from the
        // content by itemsOf below.
        const value = readText(content[key], '')
        if (kind === 'picture') {
          return (
            <PictureChoice key={key} workspaceId={workspaceId} value={value} onChange={set(key)} />
          )
        }
        // Both itemsOf and the setter use the key “items”, whatever the field's own key is, so a
        // field of this kind has to be named that.
        if (kind === 'items') {
          return <ItemFields key={key} items={itemsOf(content)} onChange={set('items')} />
        }
        // The help appears when a button has words but linkOf finds no usable address. That is the
        // case in which the public page leaves the button out, although the preview still shows
        // it.
        return (
          <Field
            key={key}
            label={label}
            help={
              kind === 'link' && readText(content.button, '').trim() && !linkOf(value)
                ? 'Visitors see the button once it leads to a web address.'
                : undefined
            }
          >
            {kind === 'long' ? (
              <Textarea value={value} onChange={({ target }) => set(key)(target.value)} />
            ) : kind === 'form' ? (
              <Select
                value={value || null}
                placeholder={known.length ? 'Choose a form' : 'Put a form online first'}
                options={known.map((form) => ({ value: form.id, label: form.name }))}
                onValueChange={set(key)}
              />
            ) : (
              <Input
                value={value}
                onValueChange={set(key)}
                placeholder={kind === 'link' ? 'https://' : undefined}
              />
            )}
          </Field>
        )
      })}
    </Card>
  )
}

interface ItemFieldsProps {
  /**
   * As itemsOf reads them: entries that aren't objects are gone, and missing words are empty text.
   */
  items: { title: string; text: string }[]
  onChange: (items: { title: string; text: string }[]) => void
}

/**
 * Edits the points of a section. The first change writes back the list as itemsOf read it, so
 * anything a point held besides title and text is dropped then.
 */
function ItemFields({ items, onChange }: ItemFieldsProps) {
  // Replaces the point at one place and keeps the others: change(1, { title: 'Fast' }) renames the
  // second point and leaves its text. Points have no id, so the place must come from the same list
  // that is shown.
  const change = (place: number, values: object) =>
    onChange(items.map((item, i) => (i === place ? { ...item, ...values } : item)))
  return (
    <div className="flex flex-col gap-3">
      {items.map((item, place) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: points have only their place.
        <div key={place} className="flex gap-2">
          <div className="flex flex-1 flex-col gap-1.5">
            <Input
              aria-label={`Point ${place + 1}`}
              value={item.title}
              onValueChange={(title) => change(place, { title })}
            />
            <Textarea
              aria-label={`Text of point ${place + 1}`}
              value={item.text}
              onChange={({ target }) => change(place, { text: target.value })}
            />
          </div>
          <IconButton
            icon={X}
            label={`Remove point ${place + 1}`}
            variant="ghost"
            size="icon-sm"
            onClick={() => onChange(items.filter((_, i) => i !== place))}
          />
        </div>
      ))}
      <Button
        variant="ghost"
        size="sm"
        className="w-fit"
        onClick={() => onChange([...items, { title: '', text: '' }])}
      >
        <Plus aria-hidden /> Point
      </Button>
    </div>
  )
}
