import type { Row } from '#core/data/client.ts'
import { fillByLabel } from '../templates/createDocumentFromTemplate.ts'
import { readFieldSettings, signerRolesOf } from '../templates/templateRecord.ts'
import type { BulkRoles } from './OtherSigners.tsx'
import type { BulkRecipient } from './recipients.ts'

type Template = Pick<
  Row<'inkseal_templates'>,
  | 'id'
  | 'name'
  | 'file_url'
  | 'file_name'
  | 'file_size'
  | 'page_count'
  | 'fields_config'
  | 'signer_roles'
>

/** The agreement of one recipient. Fields that no other role has are theirs. */
export function agreementFor(
  template: Template,
  recipient: BulkRecipient,
  { message, roles }: { message: string; roles: BulkRoles },
) {
  const { name, email, customFields = {} } = recipient
  const others = signerRolesOf(template).flatMap((_, i) => {
    const other = i === roles.recipient ? undefined : roles.others[i]
    return other ? [{ ...other, role: i }] : []
  })
  const fields = readFieldSettings(template.fields_config, 50).map(({ field, signerIndex }, i) => ({
    ...field,
    label: field.label ?? `Field ${i + 1}`,
    signerIndex,
  }))
  const isOthers = (index: number) => others.some(({ role }) => role === index)
  const values = new Map(Object.entries(customFields))
  const fieldsOf = (isOwn: (index: number) => boolean) =>
    fillByLabel(
      fields
        .filter(({ signerIndex }) => isOwn(signerIndex))
        .map(({ signerIndex, ...field }) => field),
      values,
    )
  const { id: template_id, file_url, file_name, file_size, page_count } = template
  return {
    name,
    email,
    custom_fields: customFields,
    document: {
      title: `${template.name || 'Bulk Send'} — ${name}`,
      document_type: 'contract',
      priority: 'medium',
      template_id,
      file_url,
      file_name,
      file_size,
      page_count,
      message: message.trim() || null,
      signing_order: others.length > 0 ? 'sequential' : 'parallel',
    },
    signers: [
      {
        name,
        email,
        role: 'signer',
        auth_method: 'none',
        order_position: 1,
        fields: fieldsOf((index) => !isOthers(index)),
      },
      ...others.map((other, i) => ({
        name: other.name.trim(),
        email: other.email.trim(),
        role: 'signer',
        auth_method: 'none',
        order_position: i + 2,
        fields: fieldsOf((index) => index === other.role),
      })),
    ],
  }
}
