import type { Json, NewRow } from '#core/data/client.ts'
import { callDatabase } from '#core/data/functions.ts'
import { write } from '#core/data/write.ts'

export type NewField = Pick<
  NewRow<'inkseal_fields'>,
  | 'field_type'
  | 'page_number'
  | 'x'
  | 'y'
  | 'width'
  | 'height'
  | 'required'
  | 'label'
  | 'placeholder'
  | 'default_value'
  | 'is_open'
  | 'options'
  | 'font_size'
  | 'font_family'
>

export interface NewSigner {
  name: string
  email: string
  role?: string
  auth_method?: string
  /** Its place in the list unless told otherwise; those with the same one sign side by side. */
  order_position?: number
  fields?: NewField[]
}

/** "draft" unless a status is given: "sent" for one that is sent right after. */
export type NewAgreement = Pick<
  NewRow<'inkseal_documents'>,
  | 'workspace_id'
  | 'title'
  | 'description'
  | 'status'
  | 'document_type'
  | 'priority'
  | 'file_url'
  | 'file_name'
  | 'file_size'
  | 'page_count'
  | 'template_id'
  | 'folder_id'
  | 'bulk_job_id'
  | 'expires_at'
  | 'scheduled_send_at'
  | 'message'
  | 'signing_order'
  | 'tags'
  | 'custom_fields'
  | 'is_personal'
>

export interface CreatedAgreement {
  id: string
  /** In the order given. */
  signers: { id: string; email: string }[]
}

/**
 * Writes an agreement with its signers, their fields and the first line of its history, all or nothing.
 * `origin` says in the history what it was made from.
 */
export const createAgreement = (
  agreement: NewAgreement,
  signers: readonly NewSigner[],
  origin: Record<string, Json> = {},
): Promise<CreatedAgreement> =>
  write({
    run: async () =>
      (await callDatabase('inkseal_add_envelope', {
        p_document: agreement as Json,
        p_signers: signers as unknown as Json,
        p_event: origin,
      })) as unknown as CreatedAgreement,
    changes: ['inkseal_documents', 'inkseal_signers', 'inkseal_fields', 'inkseal_audit_trail'],
    failure: false,
  })
