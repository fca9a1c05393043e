import { BackendError } from '#core/data/errors.ts'
import { callFunction } from '#core/data/functions.ts'
import { whereLetterLies } from '#core/data/keptLetters.ts'
import { toBase64 } from '#lib/base64.ts'
import { isEmail } from '#lib/email.ts'
import { plural } from '#lib/text.ts'
import { paperFileName } from '#lib/trade/papers/TradePaper.ts'
import { financeToast } from '../../kit/financeToast.ts'
import { changeDocuments } from '../../trade/documents.ts'
import { readTradePaper } from '../../trade/papers/tradePapers.ts'

const mostBytes = 8_000_000

/** The addresses in what was typed, each once, and what is none. */
export function readRecipients(text: string): { addresses: string[]; mistakes: string[] } {
  const typed = [...new Set(text.split(/[\s,;]+/).filter(Boolean))]
  return {
    addresses: typed.filter(isEmail),
    mistakes: typed.filter((address) => !isEmail(address)),
  }
}

interface Attachment {
  filename: string
  content_base64: string
}

/** The invoice as PDF. Without one the letter still goes out, and says what is to be paid. */
async function prepareInvoiceAttachment(id: string): Promise<Attachment | undefined> {
  try {
    // Sending is what ends a draft, so its paper says so no more.
    const sent = ({ status }: Record<string, unknown>) =>
      status === 'draft' ? { status: 'sent' } : {}
    const { paper, bytes } = await readTradePaper('invoice', id, sent)
    if (bytes.length > mostBytes) {
      financeToast.warn('Invoice PDF is too large to attach (over 8MB) — sending without it')
      return undefined
    }
    return { filename: paperFileName(paper), content_base64: toBase64(bytes) }
  } catch {
    financeToast.warn("Couldn't prepare the PDF — sending without attachment")
    return undefined
  }
}

interface Sending {
  id: string
  recipients: readonly string[]
  message: string
  attachPdf: boolean
}

/** Mails an invoice to each address in turn. One that fails doesn't keep the others from theirs. */
export async function sendInvoiceEmail({ id, recipients, message, attachPdf }: Sending) {
  const attachment = attachPdf ? await prepareInvoiceAttachment(id) : undefined
  const failures: { email: string; message: string }[] = []
  await changeDocuments(async () => {
    for (const email of recipients) {
      try {
        await callFunction('ledgra-send-invoice', {
          invoice_id: id,
          recipient_email: email,
          ...(message.trim() && { custom_message: message.trim() }),
          ...(attachment && { attachment }),
        })
      } catch (error) {
        const isKept = error instanceof BackendError && error.code === 'mail_not_set_up'
        const message = isKept ? await whereLetterLies() : (error as Error).message
        failures.push({ email, message: message || 'send failed' })
      }
    }
    if (failures.length === recipients.length) {
      throw new Error(failures[0]?.message ?? 'Failed to send invoice')
    }
  })
  const delivered = recipients
    .filter((email) => !failures.some((failure) => failure.email === email))
    .join(', ')
  if (failures.length > 0) {
    financeToast.warn(`Sent to ${delivered}, but ${plural(failures.length, 'recipient')} failed`, {
      description: failures
        .slice(0, 3)
        .map((failure) => `${failure.email}: ${failure.message}`)
        .join('; '),
    })
    return
  }
  financeToast.success(`Invoice emailed to ${delivered}`, {
    ...(attachment && { description: `${attachment.filename} attached` }),
  })
}
