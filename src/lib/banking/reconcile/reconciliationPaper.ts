import { exactSum } from '../../number.ts'
import { defaultFooter, type Paper, type Words } from '../../papers/paper.ts'
import { pickDocumentLanguage } from '../../trade/papers/paperTexts.ts'
import type { ReconciliationReportModel } from './reconciliationReport.ts'

const en = {
  title: 'Bank reconciliation',
  account: 'Bank account',
  period: 'Period',
  status: 'Status',
  signed_off: 'Signed off and sealed',
  draft: 'Draft',
  opening: 'Opening balance',
  closing: 'Closing balance of the statement',
  ledger: 'Opening balance with these lines',
  difference: 'Difference',
  lines: 'Reconciled lines',
  date: 'Date',
  description: 'Description',
  reference: 'Reference',
  in: 'Money in',
  out: 'Money out',
  total: 'Total',
  signoff: 'Sign-off',
  signed: 'Signed by',
  at: 'Signed at',
  notes: 'Notes',
  statement: 'Statement file',
  digest: 'SHA-256 of the statement',
  seal: 'Seal',
  reopened: 'Reopened',
}
const ar: typeof en = {
  title: 'تسوية بنكية',
  account: 'الحساب البنكي',
  period: 'الفترة',
  status: 'الحالة',
  signed_off: 'موقّعة ومختومة',
  draft: 'مسودة',
  opening: 'الرصيد الافتتاحي',
  closing: 'الرصيد الختامي للكشف',
  ledger: 'الرصيد الافتتاحي مع هذه الحركات',
  difference: 'الفرق',
  lines: 'الحركات المسوّاة',
  date: 'التاريخ',
  description: 'الوصف',
  reference: 'المرجع',
  in: 'وارد',
  out: 'صادر',
  total: 'الإجمالي',
  signoff: 'التوقيع',
  signed: 'وقّعها',
  at: 'وقت التوقيع',
  notes: 'ملاحظات',
  statement: 'ملف الكشف',
  digest: 'SHA-256 للكشف',
  seal: 'الختم',
  reopened: 'أعيد فتحها',
}
const texts = { en, ar }

interface Formats {
  money: (amount: number, currency: string) => string
  day: (day: string) => string
}

/** A moment as everybody reads it alike. */
const moment = (iso: string) => `${iso.slice(0, 10)} ${iso.slice(11, 16)} UTC`

/** The report as people print and file it. */
export function buildReconciliationPaper(
  { company, header, signoff, lines, language: wanted }: ReconciliationReportModel,
  { money, day }: Formats,
  logo?: Uint8Array | string,
): Paper {
  const language = pickDocumentLanguage(wanted)
  const t = texts[language]
  const amount = (value: number | null) => (value === null ? '' : money(value, header.currency))
  const name = company.legal_name || company.name || ''
  const facts = (
    rows: (readonly [string, Words | null | undefined])[],
  ): Paper['blocks'][number] => ({
    kind: 'table',
    columns: [{ width: 58 }, { width: 120 }],
    rows: rows.flatMap(([label, value]) => (value ? [[label, value]] : [])),
  })
  const total = (side: 'credit' | 'debit') => amount(exactSum(lines.map((line) => line[side] ?? 0)))
  const seal = header.seal_hash
  return {
    title: `${t.title} ${header.report_number}`,
    author: name || 'Fiscora',
    language,
    face: 'sans',
    margin: 16,
    ...(seal && header.sealed_at && { edition: { at: header.sealed_at, id: seal.slice(0, 32) } }),
    footer: { ...defaultFooter, start: header.report_number },
    ...(header.status === 'draft' && { watermark: t.draft }),
    blocks: [
      ...(logo ? [{ kind: 'picture', source: logo, description: name, width: 32 } as const] : []),
      { kind: 'heading', level: 1, text: `${t.title} ${header.report_number}` },
      { kind: 'paragraph', text: [name, company.tax_id].filter(Boolean).join(' · ') },
      facts([
        [
          t.account,
          [header.bank_account_name, header.bank_account_number].filter(Boolean).join(', '),
        ],
        [t.period, `${day(header.period_start)} – ${day(header.period_end)}`],
        [t.status, header.status === 'signed_off' ? t.signed_off : t.draft],
        [t.opening, amount(header.opening_balance)],
        [t.closing, [{ text: amount(header.closing_balance), bold: true }]],
        [t.ledger, amount(header.ledger_balance)],
        [t.difference, amount(header.difference)],
      ]),
      { kind: 'heading', level: 2, text: t.signoff },
      facts([
        [
          t.signed,
          signoff && [
            { text: signoff.signature_name, bold: true },
            ...(signoff.account_email ? [{ text: ` (${signoff.account_email})` }] : []),
          ],
        ],
        [t.at, signoff && moment(signoff.signed_off_at)],
        [t.notes, signoff?.notes],
        [t.statement, signoff?.statement_file_name],
        [
          t.digest,
          signoff?.statement_file_sha256 && [{ text: signoff.statement_file_sha256, size: 7.5 }],
        ],
        [t.seal, seal && [{ text: seal, size: 7.5 }]],
        [
          t.reopened,
          header.reopened_at &&
            [moment(header.reopened_at), header.reopen_reason].filter(Boolean).join(': '),
        ],
      ]),
      { kind: 'heading', level: 2, text: t.lines },
      {
        kind: 'table',
        columns: [
          { title: t.date },
          { title: t.description },
          { title: t.reference },
          { title: t.in, align: 'end' },
          { title: t.out, align: 'end' },
        ],
        rows: lines.map((line) => [
          day(line.date),
          line.description ?? '',
          line.reference ?? '',
          amount(line.credit),
          amount(line.debit),
        ]),
        totals: [[t.total, '', '', total('credit'), total('debit')]],
      },
    ],
  }
}
