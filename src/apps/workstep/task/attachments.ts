import type { Row } from '#core/data/client.ts'
import { defineRecords, removeRow } from '#core/data/records.ts'
import { write } from '#core/data/write.ts'
import { s3Bucket } from '#core/files/s3Bucket.ts'
import { publicUrlOf } from '#core/files/storageObjects.ts'

export type WorkstepAttachment = Row<'workstep_attachments'>

export const attachmentRecords = defineRecords({
  table: 'workstep_attachments',
  key: 'workstep-attachments',
  scope: 'task_id',
  order: [['created_at', 'desc']],
})

/** Where its file lies. What the record says of it, a colleague may have written by other means. */
export const addressOf = ({ workspace_id, file_key }: WorkstepAttachment): string =>
  publicUrlOf({ workspaceId: workspace_id, app: 'workstep', key: file_key })

/** A key takes letters that every store knows; the record keeps the file's own name. */
const keyPart = (name: string) =>
  name
    .normalize('NFKD')
    .replace(/[^\w.-]+/g, '-')
    .slice(-120)

/** Stores a file and names it with the task. */
export const uploadFile = (workspaceId: string, taskId: string, file: File) =>
  write({
    run: async () => {
      const bucket = s3Bucket('workstep', workspaceId)
      const key = `${taskId}/${Date.now()}-${keyPart(file.name)}`
      const { data, error } = await bucket.upload(key, file, {})
      if (error) throw error
      await attachmentRecords
        .add({
          task_id: taskId,
          file_url: data.publicUrl,
          file_key: key,
          file_name: file.name,
          file_size: file.size,
          mime_type: file.type || 'application/octet-stream',
        } as never)
        .catch(async (reason) => {
          await bucket.remove([key])
          throw reason
        })
    },
    changes: ['workstep_attachments'],
    success: `Uploaded "${file.name}"`,
    failure: 'Failed to upload file',
  })

/** The database sees to its file. */
export const removeAttachment = ({ id }: WorkstepAttachment) =>
  write({
    run: () => removeRow('workstep_attachments', id),
    changes: ['workstep_attachments'],
    success: 'Attachment removed',
    failure: 'Failed to remove attachment',
  })
