import type { Json } from '#core/data/client.ts'
import { writeDate } from '#core/ui/dayText.ts'
import { nameKey } from '#lib/text.ts'
import { createAgreement, type NewField } from '../records/createAgreement.ts'
import { documentRecords } from '../records/documents.ts'
import { storeNewFields } from '../records/fields.ts'
import type { SigningTemplate } from '../records/templates.ts'
import {
  isVariableVisible,
  readFieldSettings,
  readVariables,
  signerRolesOf,
  type VariableValues,
} from './templateRecord.ts'
import type { VariableUse } from './variableAnalytics.ts'

/** Fills the fields that are named like a value. */
export function fillByLabel(
  fields: readonly NewField[],
  values: ReadonlyMap<string, string>,
): NewField[] {
  const byKey = new Map([...values].map(([label, value]) => [nameKey(label), value]))
  return fields.map((field) => {
    const value = byKey.get(nameKey(field.label ?? ''))
    return value ? { ...field, default_value: value } : field
  })
}

/** Makes a draft from a template and gives its id. */
export async function createDocumentFromTemplate(
  template: SigningTemplate,
  values: VariableValues = {},
  filling: Omit<VariableUse, 'values'> = { seconds: {}, refused: [] },
): Promise<string> {
  const asked = readVariables(template.variables).filter((each) => isVariableVisible(each, values))
  const answers = new Map(
    asked.map(({ label, name, defaultValue }) => [label, values[name] ?? defaultValue ?? '']),
  )
  const use: VariableUse = {
    ...filling,
    values: Object.fromEntries(asked.map(({ name }) => [name, values[name] ?? ''])),
  }
  const settings = readFieldSettings(template.fields_config)
  const fields = fillByLabel(
    settings.map(({ field }) => field),
    answers,
  )
  const ownedBy = (index: number) => fields.filter((_, i) => settings[i]?.signerIndex === index)
  const roles = signerRolesOf(template)
  const agreement = {
    workspace_id: template.workspace_id,
    title: `${template.name} — ${writeDate(new Date())}`,
    description: template.description,
    document_type: 'contract',
    priority: 'medium',
    status: 'draft',
    template_id: template.id,
    file_url: template.file_url,
    file_name: template.file_name,
    file_size: template.file_size,
    page_count: template.page_count,
    // The template learns from it which of its values hold people up.
    custom_fields: asked.length > 0 ? { template: use as unknown as Json } : null,
  }
  const signers = roles.map((name, i) => ({
    name,
    email: '',
    role: 'signer',
    auth_method: 'email',
    order_position: i,
    fields: ownedBy(i),
  }))
  const { id } =
    signers.length > 0
      ? await createAgreement(agreement, signers, { template_id: template.id })
      : await documentRecords.add(agreement)
  // Those whose role the template doesn't have wait for someone to be chosen.
  const left = fields.filter((_, i) => !roles[settings[i]?.signerIndex ?? 0])
  await storeNewFields(left.map((field) => ({ ...field, document_id: id })))
  return id
}
