/*
 * Describes a company once for the whole app: its wording, where its records are kept, and how
 * each field is labelled, entered and shown. Reads and writes go through the records made of
 * companyRows and newCompanyRow, which CompanyChoice uses to add a company and joinCompanies to
 * fill in the one that stays. The field keys are the column names of CompanyRow, so they have to
 * change together with it.
 */
import { Building2 } from 'lucide-react'
import { keptRecords } from '#core/registers/keptRecords.ts'
import { defineRegister } from '#core/registers/register.ts'
import { SectorTag } from '../parts/marks.tsx'
import { Millions, MillionsInput } from '../parts/money.tsx'
import { companyStages, optionsOf, sectors } from '../records/choices.ts'
import { type CompanyRow, companyRows, newCompanyRow } from '../records/rows.ts'

/** What is asked of a new company is what one knows after a call. The rest comes with time. */
export const companies = defineRegister<CompanyRow>({
  id: 'purselo-company',
  noun: 'company',
  plural: 'companies',
  icon: Building2,
  hint: 'Note a company after a call. Its deals and people gather around it.',
  records: keptRecords(companyRows, newCompanyRow),
  removal: 'Its deals and people stay.',
  fields: [
    { key: 'name', label: 'Name', required: true, placeholder: 'Company name', isWide: true },
    {
      key: 'sector',
      label: 'Sector',
      kind: 'choice',
      choices: optionsOf(sectors),
      initial: 'SaaS',
      isKept: true,
      required: true,
      width: 140,
      // A sector without a colour of its own still shows its word, with the dot of "Other".
      cell: ({ sector }) => <SectorTag sector={sector} />,
    },
    {
      key: 'stage',
      label: 'Stage',
      kind: 'choice',
      choices: optionsOf(companyStages),
      initial: 'Seed',
      isKept: true,
      required: true,
      width: 110,
    },
    { key: 'hq', label: 'HQ Location', placeholder: 'City, Country' },
    { key: 'domain', label: 'Website', form: 'change' },
    { key: 'headcount', label: 'People', kind: 'number', form: 'change', width: 90 },
    {
      key: 'founded',
      label: 'Founded',
      kind: 'number',
      isPlain: true,
      form: 'change',
      list: 'more',
      width: 90,
    },
    {
      key: 'funding_total',
      label: 'Raised ($M)',
      kind: 'decimal',
      form: 'change',
      width: 125,
      input: MillionsInput,
      // Null is an unknown amount and leaves the cell empty, while 0 is still written as a figure.
      // The value is in dollars: 2.5 typed into MillionsInput is held as 2500000.
      cell: ({ funding_total }) => funding_total !== null && <Millions amount={funding_total} />,
    },
    { key: 'last_round', label: 'Last round', form: 'change', list: 'more' },
    { key: 'linkedin_url', label: 'LinkedIn', form: 'change', list: false },
    {
      key: 'description',
      label: 'Description',
      kind: 'long',
      placeholder: 'What does the company do?',
      list: false,
    },
    { key: 'tags', label: 'Tags', kind: 'tags', form: 'change', list: 'more', isWide: true },
  ],
})
