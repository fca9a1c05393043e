import type { FieldValues } from '#lib/templates/variable.ts'
import { builtInTemplates } from '../agreements/builtInTemplates.ts'
import type { StudioDraft, StudioTemplate } from '../template.ts'

/** A company's own template comes before a built-in one of the same key. */
export const findTemplate = (
  key: string,
  own: readonly StudioTemplate[],
): StudioTemplate | undefined =>
  own.find((template) => template.key === key) ??
  builtInTemplates.find((template) => template.key === key)

/** What the gallery offers: the built-in templates that are not hidden, then the company's own. */
export const listTemplates = (own: readonly StudioTemplate[], hidden: readonly string[]) => [
  ...builtInTemplates.filter(({ key }) => !hidden.includes(key)),
  ...own,
]

export function copyTemplate(source: StudioTemplate, name = `${source.name} (Copy)`) {
  const { options, buildBody, ...rest } = source
  const copy: StudioTemplate = {
    ...structuredClone(rest),
    key: `custom:${crypto.randomUUID()}`,
    name,
    isCustom: true,
    builtInBase: source.isCustom ? source.builtInBase : source.key,
    updated_at: new Date().toISOString(),
  }
  return copy
}

type Overrides = Partial<
  Pick<
    StudioDraft,
    'body' | 'requiredKeys' | 'signatureParties' | 'optionSelection' | 'customVariables'
  >
>

/** A draft with everything that it needs from its template, which may change afterwards. */
export function makeDraft(
  template: StudioTemplate,
  values: FieldValues,
  title = template.name,
  overrides: Overrides = {},
): StudioDraft {
  const now = new Date().toISOString()
  const more = overrides.customVariables ?? []
  return {
    id: crypto.randomUUID(),
    title,
    templateKey: template.key,
    templateName: template.name,
    category: template.category,
    vaultCategory: template.vaultCategory,
    body: structuredClone(overrides.body ?? template.body),
    context: values,
    requiredKeys: overrides.requiredKeys ?? template.requiredKeys,
    signatureParties: overrides.signatureParties ?? template.signatureParties,
    optionSelection: overrides.optionSelection,
    customVariables: more.length
      ? [...(template.customVariables ?? []), ...more]
      : template.customVariables,
    created_at: now,
    updated_at: now,
  }
}
