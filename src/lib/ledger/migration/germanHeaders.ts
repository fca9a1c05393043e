/** How German programs head the columns that all others name in English. */
const translations: Record<string, string> = {
  konto: 'account',
  sachkonto: 'account',
  kontonummer: 'account code',
  kontonr: 'account code',
  'konto-nr': 'account code',
  'konto nr': 'account code',
  kontobezeichnung: 'account name',
  kontoname: 'account name',
  beschriftung: 'account name',
  kontoart: 'account type',
  kontotyp: 'account type',
  soll: 'debit',
  'saldo soll': 'debit',
  'betrag soll': 'debit',
  haben: 'credit',
  'saldo haben': 'credit',
  'betrag haben': 'credit',
  datum: 'date',
  belegdatum: 'date',
  buchungsdatum: 'date',
  belegnummer: 'journal number',
  belegnr: 'journal number',
  buchungstext: 'description',
  beschreibung: 'description',
  rechnungsnummer: 'invoice number',
  rechnungsnr: 'invoice number',
  rechnungsdatum: 'invoice date',
  fälligkeit: 'due date',
  fälligkeitsdatum: 'due date',
  'fällig am': 'due date',
  kunde: 'customer',
  kundenname: 'customer name',
  debitor: 'customer',
  lieferant: 'supplier',
  lieferantenname: 'supplier name',
  kreditor: 'supplier',
  firma: 'company name',
  telefon: 'phone',
  'e-mail': 'email',
  'ust-idnr': 'vat number',
  währung: 'currency',
  zahlungsziel: 'payment terms',
  artikel: 'item name',
  artikelbezeichnung: 'item name',
  artikelnummer: 'sku',
  artikelnr: 'sku',
  menge: 'quantity',
  preis: 'price',
  einzelpreis: 'unit price',
  verkaufspreis: 'sales price',
  'vk-preis': 'sales price',
  vk: 'sales price',
  einkaufspreis: 'purchase price',
  'ek-preis': 'purchase price',
  ek: 'purchase price',
  bestand: 'stock on hand',
  lagerbestand: 'stock on hand',
  betrag: 'amount',
  gesamtbetrag: 'total',
  brutto: 'gross amount',
  netto: 'net amount',
  steuer: 'tax amount',
  mwst: 'tax amount',
}

/**
 * Normalised headers, in English. "Bezeichnung" is what the thing with a number is called; beside an account's
 * name, "Konto" is its number.
 */
export function inEnglish(headers: readonly string[]): string[] {
  const named = headers.some((header) => /^(sach)?konto/.test(header))
    ? 'account name'
    : 'item name'
  const english = headers.map((header) =>
    header === 'bezeichnung' ? named : (translations[header.replace(/\.$/, '')] ?? header),
  )
  const hasNames = english.includes('account name')
  return english.map((header, i) =>
    header === 'account' && hasNames && headers[i] !== 'account' ? 'account code' : header,
  )
}
