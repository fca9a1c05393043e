/*
 * Describes which columns an import accepts for each kind of record, and checks single cells. A
 * check returns the message to show, or undefined where the value is fine. The keys are the names
 * under which buildImportRecords reads a row's values, so renaming one here without changing it
 * there would lose that column's data. Header lists and the currency column are shared between
 * kinds, so a change to one of them reaches several kinds of file.
 */
import { writeFigure } from '#core/ui/notation.ts'
import { currencyOfSign } from '#lib/tables/amountCurrency.ts'
import type { TableField } from '#lib/tables/fields.ts'

/**
 * Zero passes. In buildImportRecords a valuation of zero then becomes undefined, while a check
 * size of zero stays 0.
 */
const notBelowZero = (value: number) => (value < 0 ? 'It can’t be below zero.' : undefined)
/**
 * Refuses -3 as well as 2.5, and lets 0 through.
 */
const whole = (value: number) =>
  value < 0 || !Number.isInteger(value) ? 'A whole number is needed.' : undefined
/**
 * The test for a whole number comes first, and its message wins; only when it has none is the
 * upper limit looked at. So 1998.5 is told to be whole, 10000 is told to be no year, and 9999
 * passes.
 */
const isYear = (value: number) => whole(value) ?? (value > 9999 ? 'This is no year.' : undefined)
/**
 * Built like isYear: the limit counts only for whole numbers, and 1e9 itself still passes.
 */
const isCount = (value: number) => whole(value) ?? (value > 1e9 ? 'This is too much.' : undefined)
/** One text that is too long to be stored would keep the whole file out. */
const upTo = (most: number) => (text: string) =>
  text.length > most ? `Longer than ${writeFigure(most)} letters` : undefined
/**
 * An empty text passes, since the column may be left blank. The call is the same as in
 * buildImportRecords, with USD as second argument, so a text refused here is one that would fall
 * back to dollars there.
 */
const isCurrency = (text: string) =>
  text && !currencyOfSign(text, 'USD') ? 'No currency code, like USD' : undefined

/** What the other amounts of a row are in; dollars where neither it nor a header nor an amount says so. */
const currency = {
  key: 'currency',
  label: 'Currency',
  headers: ['Währung', 'Deal currency'],
  check: isCurrency,
} as const

/**
 * For deals and people these headers mean the companyName column, but in a file of companies they
 * mean the name of the record itself.
 */
const company = ['Company', 'Company name', 'Firma', 'Unternehmen', 'Startup', 'Organisation']
const sector = ['Industry', 'Branche', 'Sektor', 'Vertical']

/** The columns of each kind of file, with what other programs call them. */
export const importFields = {
  deals: [
    {
      key: 'title',
      label: 'Title',
      required: true,
      headers: ['Deal', 'Deal name', 'Name'],
      check: upTo(300),
    },
    { key: 'companyName', label: 'Company', headers: company, check: upTo(300) },
    { key: 'roundType', label: 'Round type', headers: ['Round', 'Runde', 'Finanzierungsrunde'] },
    {
      key: 'checkSize',
      label: 'Check size',
      kind: 'number',
      isShortened: true,
      headers: ['Check Size ($)', 'Ticket', 'Investment', 'Amount', 'Betrag'],
      check: notBelowZero,
    },
    {
      key: 'valuation',
      label: 'Valuation',
      kind: 'number',
      isShortened: true,
      headers: ['Valuation ($)', 'Pre-money', 'Bewertung'],
      check: notBelowZero,
    },
    currency,
    { key: 'sector', label: 'Sector', headers: sector },
    {
      key: 'contactName',
      label: 'Contact',
      headers: ['Contact name', 'Founder', 'Kontakt'],
      check: upTo(300),
    },
    {
      key: 'memo',
      label: 'Memo',
      headers: ['Notes', 'Notizen', 'Description'],
      check: upTo(200000),
    },
    { key: 'stage', label: 'Stage', headers: ['Phase', 'Pipeline stage'] },
    {
      key: 'probability',
      label: 'Probability',
      kind: 'number',
      headers: ['Probability (%)', 'Wahrscheinlichkeit'],
      // Both ends are allowed, and so are fractions such as 12.5. An empty cell becomes 10 in
      // buildImportRecords.
      check: (value: number) => (value < 0 || value > 100 ? 'From 0 to 100.' : undefined),
    },
    { key: 'outcome', label: 'Outcome', headers: ['Ergebnis'] },
    { key: 'leadInvestor', label: 'Lead investor', headers: ['Lead'] },
    { key: 'thesisTags', label: 'Thesis tags', headers: ['Tags'] },
  ],
  companies: [
    { key: 'name', label: 'Name', required: true, headers: company, check: upTo(300) },
    { key: 'domain', label: 'Website', headers: ['Domain', 'URL', 'Webseite'], check: upTo(300) },
    { key: 'sector', label: 'Sector', headers: sector },
    { key: 'stage', label: 'Stage', headers: ['Funding stage', 'Phase'], check: upTo(100) },
    {
      key: 'headcount',
      label: 'People',
      kind: 'number',
      headers: ['Headcount', 'Employees', 'Mitarbeiter'],
      check: isCount,
    },
    {
      key: 'founded',
      label: 'Founded',
      kind: 'number',
      headers: ['Founded year', 'Gründungsjahr', 'Gegründet'],
      check: isYear,
    },
    {
      key: 'fundingTotal',
      label: 'Raised',
      kind: 'number',
      isShortened: true,
      headers: ['Funding total', 'Total funding', 'Finanzierung'],
      check: notBelowZero,
    },
    currency,
    {
      key: 'hq',
      label: 'HQ location',
      headers: ['Location', 'City', 'HQ', 'Sitz', 'Ort'],
      check: upTo(300),
    },
    {
      key: 'description',
      label: 'Description',
      headers: ['Notes', 'Beschreibung'],
      check: upTo(100000),
    },
  ],
  people: [
    {
      key: 'name',
      label: 'Name',
      required: true,
      headers: ['Full name', 'Person'],
      check: upTo(300),
    },
    { key: 'email', label: 'E-mail', headers: ['Email', 'Mail'], check: upTo(320) },
    { key: 'phone', label: 'Phone', headers: ['Telephone', 'Mobile', 'Telefon'], check: upTo(100) },
    { key: 'title', label: 'Title', headers: ['Job title', 'Position'], check: upTo(300) },
    { key: 'companyName', label: 'Company', headers: company, check: upTo(300) },
    { key: 'roleType', label: 'Role', headers: ['Role type', 'Rolle'], check: upTo(100) },
    { key: 'notes', label: 'Notes', headers: ['Notizen'], check: upTo(100000) },
  ],
} as const satisfies Record<string, readonly TableField[]>

/**
 * Follows from the keys above: deals, companies or people. A further key would widen the type, but
 * buildImportRecords treats whatever is neither companies nor people as deals, so it needs a
 * branch of its own there, and Integrations a card.
 */
export type ImportKind = keyof typeof importFields
