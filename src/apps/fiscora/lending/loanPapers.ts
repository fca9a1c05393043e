import { callDatabase } from '#core/data/functions.ts'
import { write } from '#core/data/write.ts'
import { s3Bucket } from '#core/files/s3Bucket.ts'
import type { Json } from '#lib/database.generated.ts'
import { financeToast } from '../kit/financeToast.ts'
import {
  attachmentTypes,
  type JournalAttachment,
  readAttachments,
} from '../ledger/journal/attachments.ts'
import type { LoanApplication } from './loans.ts'

export type LoanPaper = JournalAttachment
export const loanPaperTypes = attachmentTypes
const most = 25 * 1024 * 1024

export const papersOf = ({ papers }: LoanApplication): LoanPaper[] => readAttachments(papers)

const changes = ['ledgra_loan_applications'] as const

export const addPapers = (loan: LoanApplication, files: readonly File[]) =>
  write({
    run: async () => {
      const wrong = files.find(({ size, type }) => size > most || !attachmentTypes.includes(type))
      if (wrong) {
        throw new Error(
          wrong.size > most
            ? `${wrong.name} is larger than the limit of 25 MB`
            : `${wrong.name}: this kind of file can't be attached`,
        )
      }
      const added: LoanPaper[] = []
      for (const file of files) {
        const id = crypto.randomUUID()
        const key =
          `loans/${loan.id}/${id}-${file.name.replace(/[^\p{L}\p{N}._-]+/gu, '-').slice(-120)}` as const
        const { data, error } = await s3Bucket('fiscora', loan.workspace_id).upload(key, file)
        if (!data) throw error ?? new Error('Upload failed')
        added.push({ id, key, name: file.name, size: file.size, contentType: file.type })
      }
      await callDatabase('ledgra_change_loan_papers', {
        p_id: loan.id,
        p_added: added as unknown as Json,
      })
    },
    changes,
  })

export const removePaper = (loan: LoanApplication, paper: LoanPaper) =>
  write({
    run: async () => {
      await callDatabase('ledgra_change_loan_papers', { p_id: loan.id, p_removed: paper.id })
      const { error } = await s3Bucket('fiscora', loan.workspace_id).remove([paper.key])
      if (error) console.warn('The file of a paper stays behind', error)
    },
    changes,
  })

export async function openPaper(loan: LoanApplication, { key, name }: LoanPaper): Promise<void> {
  try {
    const bucket = s3Bucket('fiscora', loan.workspace_id)
    const { data, error } = await bucket.createSignedUrl(key, 600, name)
    if (!data) throw error
    window.open(data.signedUrl, '_blank', 'noopener')
  } catch (error) {
    financeToast.error(error, 'Could not open the paper')
  }
}
