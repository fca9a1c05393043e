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
      ...['Bokföringsdag', 'Bokføringsdato', 'Dato', 'Data operacji', 'Tarih', 'Дата'],
      ...['التاريخ', 'تاريخ العملية', '日付', '取引日', '交易日期'],
    ],
  },
  {
    key: 'payee',
    label: 'Paid to or by',
    headers: [
      ...['Payee', 'Counterparty', 'Counterparty Name', 'Name', 'Merchant', 'Beneficiary'],
      ...['Beguenstigter/Zahlungspflichtiger', 'Begünstigter', 'Auftraggeber/Empfänger'],
      ...['Zahlungsempfänger', 'Empfänger', 'Contrepartie', 'Beneficiario', 'Naam tegenpartij'],
      ...['Naam / Omschrijving', 'Namn', 'Navn', 'Nadawca/Odbiorca'],
    ],
  },
  {
    key: 'description',
    label: 'Description',
    headers: [
      ...['Details', 'Narrative', 'Narration', 'Particulars', 'Memo', 'Verwendungszweck', 'Text'],
      ...['Beschreibung', 'Libellé', 'Concepto', 'Descripción', 'Descrizione', 'Descrição'],
      ...['Omschrijving', 'Mededelingen', 'Notes', 'Buchungstext'],
      ...['Rubrik', 'Tekst', 'Beskrivelse', 'Opis operacji', 'Açıklama', 'Описание'],
      ...['التفاصيل', 'الوصف', 'البيان', '摘要内容', '摘要', 'お取引内容'],
      ...['交易摘要'],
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
      ...['Belopp', 'Beløp', 'Beløb', 'Kwota', 'Tutar', 'Сумма'],
      ...['المبلغ', '金額', '取引金額', '交易金额'],
    ],
  },
  {
    key: 'credit',
    label: 'Money in',
    headers: [
      ...['Credit', 'Credits', 'Credit Amount', 'Deposit', 'Deposits', 'Paid In', 'Haben'],
      ...['Gutschrift', 'Crédit', 'Haber', 'Abono', 'Avere', 'Entrate'],
      ...['Uznania', 'Alacak', 'Приход', 'Зачисление', 'دائن', 'إيداع'],
      ...['預かり金額', 'お預り金額', 'お預入れ額', '入金額', '入金金額', '收入金额'],
    ],
  },
  {
    key: 'debit',
    label: 'Money out',
    headers: [
      ...['Debit', 'Debits', 'Debit Amount', 'Withdrawal', 'Withdrawals', 'Paid Out', 'Soll'],
      ...['Belastung', 'Lastschrift', 'Débit', 'Debe', 'Cargo', 'Dare', 'Uscite'],
      ...['Obciążenia', 'Borç', 'Расход', 'Списание', 'مدين', 'سحب'],
      ...['支払い金額', 'お支払金額', 'お引出し額', '出金額', '出金金額', '支出金额'],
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
      ...['Bakiye', 'Остаток', 'الرصيد', '差引残高', '残高', '余额'],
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
      // German savings banks say it there: "Umsatz vorgemerkt".
      ...['Stato', 'Info'],
    ],
  },
] as const satisfies readonly TableField[]
export type StatementField = (typeof statementFields)[number]['key']
