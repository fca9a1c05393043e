import type { TableField } from '#lib/tables/fields.ts'

const notBelowZero = (value: number) => (value < 0 ? 'It can’t be below zero.' : undefined)
const whole = (value: number) =>
  value < 0 || !Number.isInteger(value) ? 'A whole number is needed.' : undefined

const company = ['Company', 'Company name', 'Firma', 'Unternehmen', 'Startup', 'Organisation']
const sector = ['Industry', 'Branche', 'Sektor', 'Vertical']

/** The columns of each kind of file, with what other programs call them. */
export const importFields = {
  deals: [
    { key: 'title', label: 'Title', required: true, headers: ['Deal', 'Deal name', 'Name'] },
    { key: 'companyName', label: 'Company', headers: company },
    { key: 'roundType', label: 'Round type', headers: ['Round', 'Runde', 'Finanzierungsrunde'] },
    {
      key: 'checkSize',
      label: 'Check size',
      kind: 'number',
      currency: 'USD',
      headers: ['Check Size ($)', 'Ticket', 'Investment', 'Amount', 'Betrag'],
      check: notBelowZero,
    },
    {
      key: 'valuation',
      label: 'Valuation',
      kind: 'number',
      currency: 'USD',
      headers: ['Valuation ($)', 'Pre-money', 'Bewertung'],
      check: notBelowZero,
    },
    { key: 'sector', label: 'Sector', headers: sector },
    { key: 'contactName', label: 'Contact', headers: ['Contact name', 'Founder', 'Kontakt'] },
    { key: 'memo', label: 'Memo', headers: ['Notes', 'Notizen', 'Description'] },
  ],
  companies: [
    { key: 'name', label: 'Name', required: true, headers: company },
    { key: 'domain', label: 'Website', headers: ['Domain', 'URL', 'Webseite'] },
    { key: 'sector', label: 'Sector', headers: sector },
    { key: 'stage', label: 'Stage', headers: ['Funding stage', 'Phase'] },
    {
      key: 'headcount',
      label: 'People',
      kind: 'number',
      headers: ['Headcount', 'Employees', 'Mitarbeiter'],
      check: whole,
    },
    {
      key: 'founded',
      label: 'Founded',
      kind: 'number',
      headers: ['Founded year', 'Gründungsjahr', 'Gegründet'],
      check: whole,
    },
    {
      key: 'fundingTotal',
      label: 'Raised',
      kind: 'number',
      currency: 'USD',
      headers: ['Funding total', 'Total funding', 'Finanzierung'],
      check: notBelowZero,
    },
    { key: 'hq', label: 'HQ location', headers: ['Location', 'City', 'HQ', 'Sitz', 'Ort'] },
    { key: 'description', label: 'Description', headers: ['Notes', 'Beschreibung'] },
  ],
  people: [
    { key: 'name', label: 'Name', required: true, headers: ['Full name', 'Person'] },
    { key: 'email', label: 'E-mail', headers: ['Email', 'Mail'] },
    { key: 'phone', label: 'Phone', headers: ['Telephone', 'Mobile', 'Telefon'] },
    { key: 'title', label: 'Title', headers: ['Job title', 'Position'] },
    { key: 'companyName', label: 'Company', headers: company },
    { key: 'roleType', label: 'Role', headers: ['Role type', 'Rolle'] },
    { key: 'notes', label: 'Notes', headers: ['Notizen'] },
  ],
} as const satisfies Record<string, readonly TableField[]>

export type ImportKind = keyof typeof importFields
