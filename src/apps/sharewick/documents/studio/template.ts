import type { RichDocument } from '#lib/richText/document.ts'
import type { FieldValues, TemplateVariable } from '#lib/templates/variable.ts'

export type OptionSelection = Record<string, boolean | undefined>

/** A clause that can be left out, or one of several that exclude each other. */
export interface TemplateOption {
  key: string
  label: string
  description: string
  /** Only one of those that share a group is chosen. */
  group?: string
  /** The heading under which it is offered. */
  section: string
  isDefault?: boolean
}

export interface StudioSignatureParty {
  key: string
  /** In words: "Company", "Founder". */
  role: string
  nameKey: string
  titleKey?: string
  entityKey?: string
  /** Filled where a company signs: then this is the person, and the name is the company's. */
  signerKey?: string
}

export interface StudioTemplate {
  key: string
  name: string
  description: string
  category: TemplateCategory
  /** Where the data room files what is made of it. */
  vaultCategory: string
  body: RichDocument
  requiredKeys: string[]
  signatureParties: StudioSignatureParty[]
  customVariables?: TemplateVariable[]
  options?: TemplateOption[]
  buildBody?: (selection: OptionSelection) => RichDocument
  isCustom?: boolean
  /** The built-in template from which a custom one descends. */
  builtInBase?: string
  updated_at?: string
}

export type TemplateCategory = 'fundraising' | 'employee_equity' | 'people' | 'transfers'

/** A document that is being written. It copies what it needs from its template. */
export interface StudioDraft {
  id: string
  title: string
  templateKey: string
  templateName: string
  category: TemplateCategory
  vaultCategory: string
  body: RichDocument
  context: FieldValues
  requiredKeys: string[]
  optionSelection?: OptionSelection
  signatureParties: StudioSignatureParty[]
  customVariables?: TemplateVariable[]
  /** The currency of its amounts; the company's unless another was chosen. */
  currency?: string
  /** Fields whose values came from the cap table and not from a person. */
  machineFilledKeys?: string[]
  created_at: string
  updated_at: string
}
