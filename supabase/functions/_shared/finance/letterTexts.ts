import type { PaperLanguage } from '#lib/trade/papers/paperTexts.ts'

/** What letters with a company's papers say, in the language of those papers. */
const en = {
  invoiceSubject: (number: string, company: string) => `Invoice ${number} from ${company}`,
  invoice: (number: string) => `Invoice ${number}`,
  invoiceBody: (name: string, number: string, total: string, company: string) =>
    `Hello ${name},\n\nPlease find invoice ${number} attached for ${total}.\n\nRegards,\n${company}`,
  toPay: (amount: string, day: string) => `To pay: ${amount}, due ${day}`,
  lateSubject: (company: string) => `Payment reminder from ${company}`,
  soonSubject: (company: string) => `Payment due soon from ${company}`,
  late: 'A friendly reminder',
  soon: 'Due soon',
  hello: (name: string) => `Hello ${name},`,
  open: (count: number) =>
    count === 1 ? '1 invoice is still open:' : `${count} invoices are still open:`,
  openInvoice: (number: string, amount: string, day: string) => `${number}: ${amount}, due ${day}`,
  disregard: 'If you have paid in the meantime, please disregard this letter.',
}
type LetterTexts = typeof en

const ar: LetterTexts = {
  invoiceSubject: (number, company) => `فاتورة ${number} من ${company}`,
  invoice: (number) => `فاتورة ${number}`,
  invoiceBody: (name, number, total, company) =>
    `مرحبًا ${name}،\n\nتجدون مرفقًا الفاتورة رقم ${number} بمبلغ ${total}.\n\nمع التحية،\n${company}`,
  toPay: (amount, day) => `المبلغ المستحق: ${amount}، تاريخ الاستحقاق ${day}`,
  lateSubject: (company) => `تذكير بالدفع من ${company}`,
  soonSubject: (company) => `اقتراب موعد استحقاق الدفع – ${company}`,
  late: 'تذكير ودّي',
  soon: 'يستحق قريبًا',
  hello: (name) => `مرحبًا ${name}،`,
  open: (count) =>
    count === 1 ? 'لا تزال فاتورة واحدة غير مدفوعة:' : 'فواتير لا تزال غير مدفوعة:',
  openInvoice: (number, amount, day) => `${number}: ${amount}، تاريخ الاستحقاق ${day}`,
  disregard: 'إذا كنتم قد سددتم المبلغ في هذه الأثناء، يُرجى تجاهل هذه الرسالة.',
}

export const letterTexts: Record<PaperLanguage, LetterTexts> = { en, ar }
