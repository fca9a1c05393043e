/*
 * Loads the brand kit of a workspace and lets its colours, fonts and profile links be edited as
 * one form. The outer component runs the query and mounts Editor only when there is a workspace
 * id. Editor takes its values from useEdits, sends every change through edit, and saves them all
 * as a single row before it settles the edits. A fallback colour or font is only displayed: it
 * does not enter the values until somebody picks it.
 */
import { useQuery } from '@tanstack/react-query'
import { type Row, supabase } from '#core/data/client.ts'
import { dataOf } from '#core/data/errors.ts'
import { tableQuery } from '#core/data/queries.ts'
import { write } from '#core/data/write.ts'
import { useEdits } from '#core/frame/useEdits.ts'
import { Button } from '#core/ui/Button.tsx'
import { ColorPalette } from '#core/ui/ColorPalette.tsx'
import { Field } from '#core/ui/Field.tsx'
import { Input } from '#core/ui/Input.tsx'
import { Page, Section } from '#core/ui/Page.tsx'
import { QueryView } from '#core/ui/QueryView.tsx'
import { Select } from '#core/ui/Select.tsx'
import { readObject, readText } from '#lib/read.ts'
import { useMarketing } from '../parts/useMarketing.ts'
import { brandFonts, socialProfiles } from './brandKit.ts'

type BrandKit = Row<'heraldo_brand_kit'>

/**
 * The workspace id is part of the key, so each workspace has its own cached kit. The query stays
 * disabled until the id is known.
 */
const kitOf = (workspaceId: string | undefined) =>
  tableQuery<Partial<BrandKit>>({
    key: ['heraldo-brand-kit', workspaceId ?? null],
    tables: ['heraldo_brand_kit'],
    enabled: Boolean(workspaceId),
    // A workspace that never saved a kit has no row, and maybeSingle then gives null without an
    // error. The empty object in its place lets the form open with the fallbacks, which is also
    // why the type is Partial.
    read: async () =>
      dataOf(
        await supabase
          .from('heraldo_brand_kit')
          .select()
          .eq('workspace_id', workspaceId ?? '')
          .maybeSingle(),
      ) ?? {},
  })

/**
 * The usual colour is shown when the kit has none for that key. The const assertion keeps the keys
 * as literals, so they can index the typed values.
 */
const colors = [
  { key: 'primary_color', label: 'Main colour', usual: '#e11d48' },
  { key: 'secondary_color', label: 'Second colour', usual: '#1a1a2e' },
  { key: 'accent_color', label: 'Accent', usual: '#f59e0b' },
  { key: 'text_color', label: 'Text', usual: '#333333' },
] as const
const presets = ['#e11d48', '#2563eb', '#059669', '#f59e0b', '#1a1a2e', '#333333']

/** Colours, fonts and profiles of the brand. */
export default function BrandKitEditor() {
  const { workspaceId, canEdit } = useMarketing()
  const query = useQuery(kitOf(workspaceId))
  return (
    <QueryView query={query} failure="The brand kit could not be loaded.">
      {(kit) => workspaceId && <Editor workspaceId={workspaceId} kit={kit} canEdit={canEdit} />}
    </QueryView>
  )
}

interface EditorProps {
  workspaceId: string
  kit: Partial<BrandKit>
  canEdit: boolean
}

function Editor({ workspaceId, kit, canEdit }: EditorProps) {
  const { values, changed, edit, settle } = useEdits('heraldo brand', kit)
  // All links live in one object, so each link edit copies the others before it sets its own key.
  // With twitter filled in, an edit of instagram yields both; without the copy twitter would be
  // lost.
  const links = readObject(values.social_links)
  const save = async () => {
    // The workspace id comes last so that it wins over whatever the values hold. It is also what
    // ties the first saved kit to its workspace, as an empty kit brings no id along.
    const row = { ...values, workspace_id: workspaceId }
    await write({
      // No conflict columns are named, so the upsert matches on the primary key of the table: a
      // known key updates the row, a new one inserts it.
      run: async () => void dataOf(await supabase.from('heraldo_brand_kit').upsert(row).select()),
      changes: ['heraldo_brand_kit'],
      success: 'Brand kit saved',
    })
    // Must follow the write. If the write rejects, this line is not reached and the edits are not
    // settled.
    await settle('heraldo_brand_kit')
  }
  // A font name serves as both value and label, so the name itself is what gets stored.
  const fonts = brandFonts.map((font) => ({ value: font, label: font }))
  return (
    <Page className="[&>*]:max-w-2xl">
      <Section
        title="Colours"
        actions={
          canEdit && (
            <Button disabled={changed.length === 0} onClick={save}>
              Save
            </Button>
          )
        }
      >
        {colors.map(({ key, label, usual }) => (
          <Field key={key} label={label} layout="row">
            <ColorPalette
              label={label}
              value={values[key] ?? usual}
              onChange={(color) => edit({ [key]: color })}
              presets={presets}
            />
          </Field>
        ))}
      </Section>
      <Section title="Fonts">
        <div className="grid grid-cols-1 gap-4 sm:grid-cols-2">
          <Field label="Headings">
            <Select
              value={values.heading_font ?? 'Inter'}
              onValueChange={(heading_font) => edit({ heading_font })}
              options={fonts}
            />
          </Field>
          <Field label="Text">
            <Select
              value={values.body_font ?? 'Inter'}
              onValueChange={(body_font) => edit({ body_font })}
              options={fonts}
            />
          </Field>
        </div>
      </Section>
      <Section title="Profiles">
        <div className="grid grid-cols-1 gap-4 sm:grid-cols-2">
          {socialProfiles.map(({ key, label }) => (
            <Field key={key} label={label}>
              <Input
                placeholder="https://"
                value={readText(links[key], '')}
                onValueChange={(link) => edit({ social_links: { ...links, [key]: link } as never })}
              />
            </Field>
          ))}
        </div>
      </Section>
    </Page>
  )
}
