/*
 * Joins two small tables, one of files and one of senders, into the full records that an
 * attachment list takes. The work happens once, when the module loads, and a file's place in the
 * table decides both its ids and its day, so moving a row changes them.
 */
import { addDays } from '#lib/day.ts'
import type { FiledAttachment } from '../insights/AttachmentCard.tsx'

const KiB = 1024
const MiB = 1024 * KiB

/**
 * A row holds filename, type, size in bytes, an index into senders, and subject. Two files may
 * share a sender and subject.
 */
const files = [
  ['Lease renewal.pdf', 'application/pdf', 820 * KiB, 0, 'Lease for the second floor'],
  ['Harbour team.jpg', 'image/jpeg', 3 * MiB, 1, 'Pictures of the offsite'],
  ['Budget 2026.xlsx', 'application/vnd.ms-excel', 96 * KiB, 2, 'Budget for review'],
  ['Board update.pptx', 'application/vnd.ms-powerpoint', 6 * MiB, 3, 'Slides for Thursday'],
  ['Logo draft.svg', 'image/svg+xml', 4 * KiB, 4, 'New logo'],
  ['Product tour.mp4', 'video/mp4', 50 * MiB, 5, 'Tour for the website'],
  ['Photos.zip', 'application/zip', 24 * MiB, 1, 'Pictures of the offsite'],
  ['Meeting notes.txt', 'text/plain', 5 * KiB, 0, 'Notes from Monday'],
  ['Contacts.csv', 'text/csv', 18 * KiB, 2, 'Guest list'],
  ['Interview.mp3', 'audio/mpeg', 12 * MiB, 3, 'Interview for the blog'],
  ['Floor plan.png', 'image/png', 940 * KiB, 4, 'Where we could sit'],
  ['Offer.pdf', 'application/pdf', 210 * KiB, 5, 'Offer for the new roof'],
] as const

const senders = [
  ['Nora Fields', 'nora@fieldhouse.example'],
  ['Milo Brandt', 'milo@harbour.example'],
  ['Ines Calder', 'ines@ledgerly.example'],
  ['Theo Marsh', 'theo@northpier.example'],
  ['Yuki Arden', 'yuki@inkwell.example'],
  ['Sami Holt', 'sami@rooftop.example'],
] as const

/** Files of the sample mailbox, one a day, the newest first. */
export const demoFiles: readonly FiledAttachment[] = files.map(
  ([filename, content_type, size_bytes, from, subject], at) => {
    // The first row gets the fixed day itself and row 3 the day three days earlier, each at noon
    // UTC.
    const sentAt = `${addDays('2026-02-13', -at)}T12:00:00Z`
    // Both tables are const tuples, so an index past the last sender fails the type check.
    const [senderName, senderEmail] = senders[from]
    return {
      id: `demo-${at}`,
      message_id: `msg-${at}`,
      filename,
      content_type,
      size_bytes,
      storage_path: '',
      created_at: sentAt,
      senderName,
      senderEmail,
      subject,
      sentAt,
      threadId: '',
    }
  },
)
