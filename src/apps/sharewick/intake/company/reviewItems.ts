import { writeFigure } from '#core/ui/notation.ts'
import type { Confidence, FieldSource } from '#lib/notes/extractionBlocks.ts'
import type { CompanyExtraction } from './companyExtraction.ts'
import type { SetupCompany, SetupFounder, SetupShareClass } from './companySetup.ts'

/** One thing that a person confirms before the set-up goes on. */
export interface CompanyReviewItem {
  id: string
  kind: 'company' | 'class' | 'founder'
  label: string
  /** As it is shown. */
  value: string
  /** The part of it that can be changed here. */
  text: string
  edit: (text: string) => void
  source?: FieldSource
  confidence?: Confidence
}

const companyFields = [
  ['name', 'Company name'],
  ['description', 'Description'],
  ['jurisdiction', 'Jurisdiction'],
  ['authorized_shares', 'Authorized shares'],
  ['incorporation_date', 'Incorporation date'],
  ['par_value', 'Par value'],
] as const

const grouped = (count: string | number) => {
  const number = Number(count)
  return number ? writeFigure(number) : ''
}

const sourceOf = (entry?: { source_snippet?: string | null; source_page?: number | null }) =>
  entry?.source_snippet
    ? { snippet: entry.source_snippet, page: entry.source_page ?? null }
    : undefined

export function buildCompanyReviewItems(
  result: CompanyExtraction | undefined,
  company: SetupCompany,
  shareClasses: readonly SetupShareClass[],
  founders: readonly SetupFounder[],
  onCompanyChange: (company: SetupCompany) => void,
  onClassesChange: (shareClasses: SetupShareClass[]) => void,
  onFoundersChange: (founders: SetupFounder[]) => void,
): CompanyReviewItem[] {
  const ofCompany = companyFields.flatMap(([field, label]): CompanyReviewItem[] => {
    const isCount = field === 'authorized_shares'
    const text = isCount ? grouped(company[field]) : company[field]
    const source = result?.field_sources?.[field]
    if (!text && !source) return []
    const read = (typed: string) => (isCount ? Number(typed.replace(/\D/g, '')) : typed)
    return [
      {
        id: `company.${field}`,
        kind: 'company',
        label,
        value: text,
        text,
        edit: (typed) => onCompanyChange({ ...company, [field]: read(typed) }),
        source,
        confidence: result?.field_confidence?.[field],
      },
    ]
  })
  const listed = <Entry extends { id: string; name: string }>(
    entries: readonly Entry[],
    read: readonly Parameters<typeof sourceOf>[0][] | undefined,
    describe: (entry: Entry) => Pick<CompanyReviewItem, 'kind' | 'label' | 'value'>,
    onChange: (entries: Entry[]) => void,
    withPlace: (label: string, place: number) => string,
  ) =>
    entries.flatMap((entry, i): CompanyReviewItem[] => {
      if (!entry.name && !read?.[i]) return []
      const { kind, label, value } = describe(entry)
      return [
        {
          id: `${kind}.${entry.id}`,
          kind,
          label: withPlace(label, i + 1),
          value: entry.name && value,
          text: entry.name,
          edit: (name) =>
            onChange(entries.map((each) => (each === entry ? { ...each, name } : each))),
          source: sourceOf(read?.[i]),
        },
      ]
    })
  const shares = (count: string) => count && grouped(count) && `${grouped(count)} shares`
  const joined = (...parts: string[]) => parts.filter(Boolean).join(' · ')
  return [
    ...ofCompany,
    ...listed(
      shareClasses,
      result?.share_classes,
      ({ name, class_type: type, authorized_shares: authorized }) => ({
        kind: 'class',
        label: type,
        value: joined(name, shares(authorized)),
      }),
      onClassesChange,
      (type, place) => `Class ${place} (${type})`,
    ),
    ...listed(
      founders,
      result?.founders,
      ({ name, email, type, shares: held }) => ({
        kind: 'founder',
        label: type,
        value: joined(name, email, shares(held)),
      }),
      onFoundersChange,
      (type, place) => `Shareholder ${place} (${type})`,
    ),
  ]
}

export type FieldStatus = 'pending' | 'accepted' | 'rejected'

export interface FieldReviewState {
  statuses: Record<string, FieldStatus>
  /** As they were read, by the same keys. */
  values: Record<string, string>
}

/** Which fields of the forms hold something that was read, and wait for a look. */
export function buildExtractionReviewState(
  result: CompanyExtraction | undefined,
  founders: readonly Pick<SetupFounder, 'id'>[],
): FieldReviewState {
  const company = result?.company
  const entries = [
    ...(['name', 'description', 'jurisdiction', 'authorized_shares'] as const).map(
      (field) => [`company.${field}`, company?.[field]] as const,
    ),
    ...founders.flatMap(({ id }, i) =>
      (['name', 'email', 'shares'] as const).map(
        (field) => [`founder.${id}.${field}`, result?.founders?.[i]?.[field]] as const,
      ),
    ),
  ]
  const values = Object.fromEntries(
    entries.map(([key, value]) => [key, String(value ?? '').trim()]).filter(([, text]) => text),
  ) as Record<string, string>
  const statuses = Object.fromEntries(Object.keys(values).map((key) => [key, 'pending' as const]))
  return { statuses, values }
}
