/*
 * Defines how sign-up forms are loaded and stored, which kinds and statuses they have, and how
 * their list of fields is read and written. storedFields and readStored are each other's
 * counterpart, as the list is kept as JSON text. The list and the editor build on these, and
 * previewFields turns the names into what SignUpForm draws.
 */
import {
  AppWindow,
  LayoutPanelTop,
  MessageSquareDot,
  PanelBottom,
  SquareDashed,
} from 'lucide-react'
import type { Row } from '#core/data/client.ts'
import { defineRecords } from '#core/data/records.ts'
import type { Tone } from '#core/ui/Badge.tsx'
import type { Icon } from '#core/ui/icon.ts'
import { optionsOf } from '#lib/optionsOf.ts'
import { readList } from '#lib/read.ts'

export type SignUp = Row<'heraldo_forms'>

export const forms = defineRecords({
  table: 'heraldo_forms',
  key: 'heraldo-forms',
  scope: 'workspace_id',
  order: [['created_at', 'desc']],
  messages: { added: 'Form created', removed: 'Form deleted' },
})

/**
 * The keys are what a form's type holds, so renaming one would make stored forms fall back to
 * embedded.
 */
const formKinds: Record<string, { label: string; icon: Icon }> = {
  embedded: { label: 'Embedded', icon: SquareDashed },
  page: { label: 'Page of its own', icon: AppWindow },
  footer: { label: 'Footer', icon: PanelBottom },
  banner: { label: 'Banner', icon: LayoutPanelTop },
  popup: { label: 'Popup', icon: MessageSquareDot },
}
export const formKindOptions = optionsOf(formKinds)
export const formKind = (type: string) => formKinds[type] ?? formKinds.embedded!

/** Forms and landing pages stand where visitors can or can't reach them. */
export const openStatuses: Record<string, { label: string; tone: Tone }> = {
  draft: { label: 'Draft', tone: 'neutral' },
  published: { label: 'Online', tone: 'success' },
  paused: { label: 'Paused', tone: 'warning' },
}
/**
 * An unknown status counts as a draft, so it is never shown as online.
 */
export const openStatus = (status: string) => openStatuses[status] ?? openStatuses.draft!

/** A list that is stored as JSON text. */
export function readStored(text: string): string[] {
  // Text that can't be parsed gives an empty list instead of breaking the page that shows the
  // form.
  try {
    return readList(JSON.parse(text)).map(String)
  } catch {
    return []
  }
}

/** The fields of a form as its preview shows them. */
export const previewFields = (
  names: readonly string[],
  custom: readonly Row<'heraldo_custom_fields'>[],
) =>
  names.map((name) => {
    // Usual fields normally have no record here, so their label stays null and SignUpForm takes it
    // from the form's texts.
    const own = custom.find((field) => field.name === name)
    return {
      name,
      label: own?.label ?? null,
      type: own?.field_type ?? null,
      options: own?.options ?? null,
      is_required: false,
    }
  })

/** A form asks for an address at the least. */
export const storedFields = (fields: readonly string[] = []): string =>
  JSON.stringify(fields.length > 0 ? fields : ['email'])
