import type { TableField } from '../tables/fields.ts'

/** What banks put into their files, under the names that they give it in the languages they write. */
export const statementFields = [
  {
    key: 'date',
    label: 'Date',
    required: true,
    headers: [
      ...['Transaction Date', 'Trans Date', 'Posting Date', 'Booking Date', 'Posted', 'Datum'],
      ...['Buchungstag', 'Buchungsdatum', 'Fecha', 'Data'],
    ],
  },
  {
    key: 'payee',
    label: 'Paid to or by',
    headers: [
      ...['Payee', 'Counterparty', 'Counterparty Name', 'Name', 'Merchant', 'Beneficiary'],
      ...['Beguenstigter/Zahlungspflichtiger', 'Begünstigter', 'Auftraggeber/Empfänger'],
      ...['Zahlungsempfänger', 'Empfänger', 'Contrepartie', 'Beneficiario', 'Naam tegenpartij'],
    ],
  },
  {
    key: 'description',
    label: 'Description',
    headers: [
      ...['Details', 'Narrative', 'Narration', 'Particulars', 'Memo', 'Verwendungszweck', 'Text'],
      ...['Beschreibung', 'Libellé', 'Concepto', 'Descripción', 'Descrizione', 'Descrição'],
      ...['Omschrijving', 'Mededelingen', 'Notes', 'Buchungstext'],
    ],
  },
  {
    key: 'more',
    label: 'More text',
    headers: [
      ...['Payment Reference', 'Notes', 'Note', 'Memo', 'Buchungstext', 'Verwendungszweck'],
      ...['Description', 'Details', 'Message', 'Mededelingen', 'Observaciones'],
    ],
  },
  {
    key: 'amount',
    label: 'Amount',
    headers: [
      ...['Transaction Amount', 'Value', 'Betrag', 'Umsatz', 'Montant', 'Importe', 'Importo'],
      ...['Bedrag', 'Valor', 'Net', 'Net Amount', 'Total Amount'],
    ],
  },
  {
    key: 'credit',
    label: 'Money in',
    headers: [
      ...['Credit', 'Credits', 'Credit Amount', 'Deposit', 'Deposits', 'Paid In', 'Haben'],
      ...['Gutschrift', 'Crédit', 'Haber', 'Abono', 'Avere', 'Entrate'],
    ],
  },
  {
    key: 'debit',
    label: 'Money out',
    headers: [
      ...['Debit', 'Debits', 'Debit Amount', 'Withdrawal', 'Withdrawals', 'Paid Out', 'Soll'],
      ...['Belastung', 'Lastschrift', 'Débit', 'Debe', 'Cargo', 'Dare', 'Uscite'],
    ],
  },
  {
    key: 'txn_type',
    label: 'Type',
    headers: [
      ...['Debit/Credit', 'Credit/Debit', 'Dr/Cr', 'CR/DR', 'Direction', 'Soll/Haben', 'Af Bij'],
      ...['Transaction Type', 'Txn Type', 'Umsatzart', 'Umsatztyp'],
    ],
  },
  {
    key: 'reference',
    label: 'Reference',
    headers: [
      ...['Ref', 'Ref No', 'Reference Number', 'Cheque No', 'Check Number', 'Transaction ID'],
      ...['Referenz', 'Kundenreferenz', 'Référence', 'Referencia'],
    ],
  },
  { key: 'category', label: 'Category', headers: ['Kategorie', 'Catégorie', 'Categoría'] },
  {
    key: 'balance',
    label: 'Balance',
    headers: [
      'Running Balance',
      'Closing Balance',
      'Balance After',
      'Saldo',
      'Solde',
      'Kontostand',
    ],
  },
  {
    key: 'value_date',
    label: 'Value date',
    headers: ['Val Date', 'Effective Date', 'Wertstellung', 'Valuta', 'Valutadatum'],
  },
  {
    key: 'fee',
    label: 'Fee',
    headers: [
      ...['Fees', 'Fee Amount', 'Transaction Fee', 'Gebühr', 'Gebühren', 'Frais', 'Comisión'],
      ...['Commissione', 'Kosten'],
    ],
  },
  {
    key: 'currency',
    label: 'Currency',
    headers: [
      ...['Account Currency', 'Payment Currency', 'Currency Code', 'Ccy', 'Währung', 'Devise'],
      ...['Moneda', 'Divisa', 'Moeda', 'Munt'],
    ],
  },
  {
    key: 'state',
    label: 'State',
    headers: [
      ...['Status', 'Transaction Status', 'Buchungsstatus', 'Zustand', 'Statut', 'Estado'],
      ...['Stato'],
    ],
  },
] as const satisfies readonly TableField[]
export type StatementField = (typeof statementFields)[number]['key']
