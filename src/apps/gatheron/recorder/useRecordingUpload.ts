import { useCallback, useRef, useState } from 'react'
import { type NewRow, supabase } from '#core/data/client.ts'
import { dataOf } from '#core/data/errors.ts'
import { refreshTables } from '#core/data/queries.ts'
import { s3Bucket } from '#core/files/s3Bucket.ts'
import { readStored, writeStored } from '#core/frame/useStoredValue.ts'
import { toast } from '#core/ui/toast.tsx'
import { readText } from '#lib/read.ts'
import { useGatheron } from '../parts/useGatheron.ts'
import type { MeetingRecording } from '../records/recordings.ts'
import { wholeFile } from './wholeFile.ts'

export interface UploadWish {
  title?: string
  description?: string
  source?: string
  meetingId?: string | null
  bookingId?: string | null
  isPrivate?: boolean
  recordedAt?: string
  /** A file that goes on where it broke off has the same one again. */
  key?: string
  workspaceId?: string
}

/** The name of a file without its last ending. */
const titleOf = (name: string) => name.replace(/\.[^.]*$/, '') || name
const endingOf = (name: string) => /\.([a-z0-9]+)$/i.exec(name)?.[1]?.toLowerCase() ?? 'webm'

const recordings = () => supabase.from('gatheron_recordings')

/** Without a connection it isn't known, and the upload waits for one. */
const findRecording = async (file_url: string): Promise<MeetingRecording | null> =>
  (await recordings().select().eq('file_url', file_url).maybeSingle()).data

const register = async (row: NewRow<'gatheron_recordings'>) =>
  dataOf(await recordings().insert(row).select().single()) as MeetingRecording

/** Stores a recording, part by part where it is large, and registers it. */
export function useRecordingUpload() {
  const { workspaceId, userId } = useGatheron()
  const [isUploading, setUploading] = useState(false)
  const [uploadProgress, setProgress] = useState(0)
  const last = useRef(0)

  const uploadFile = useCallback(
    async (data: File | Blob, wish: UploadWish = {}): Promise<MeetingRecording> => {
      const upload = ++last.current
      const place = wish.workspaceId ?? workspaceId
      setUploading(true)
      try {
        if (!place || !userId) throw new Error('Not authenticated')
        const name = data instanceof File ? data.name : `recording-${Date.now()}.webm`
        // The window was closed while this file was being stored: chosen again, it goes on there.
        const mark =
          data instanceof File &&
          `gatheron-upload ${place} ${userId} ${data.size} ${data.lastModified} ${name}`
        const begun = wish.key ?? (mark ? readText(readStored(mark), '') : '')
        const key = begun || `${userId}/${Date.now()}.${endingOf(name)}`
        if (mark) writeStored(mark, key)
        // Registered already, and only the answer got lost.
        let stored = begun ? await findRecording(key) : null
        if (!stored) {
          setProgress(10)
          const { file, seconds } = await wholeFile(data)
          const type = file.type || 'audio/webm'
          const { error } = await s3Bucket('gatheron', place).upload(key, file, {
            contentType: type,
            onProgress: (percent) => setProgress(10 + Math.round(percent * 0.65)),
          })
          // Stored before the answer got lost.
          if (error && !(begun && /exist/i.test(error.message))) throw error
          setProgress(75)
          const row = {
            workspace_id: place,
            title: (wish.title?.trim() || titleOf(name)).slice(0, 300),
            description: wish.description?.trim() || null,
            file_url: key,
            file_name: name.slice(0, 500),
            file_size: file.size,
            mime_type: type,
            source: wish.source ?? 'upload',
            meeting_id: wish.meetingId ?? null,
            booking_id: wish.bookingId ?? null,
            is_private: wish.isPrivate ?? false,
            recorded_at: wish.recordedAt ?? new Date().toISOString(),
            ...(seconds !== undefined && { duration_seconds: Math.round(seconds) }),
          }
          stored = await register(row)
        }
        if (mark) writeStored(mark, undefined)
        setProgress(100)
        toast.success('Recording uploaded successfully')
        void refreshTables(['gatheron_recordings'])
        setTimeout(() => last.current === upload && setProgress(0), 1000)
        return stored
      } catch (error) {
        toast.error(`Upload failed: ${(error as Error).message}`)
        setProgress(0)
        throw error
      } finally {
        setUploading(false)
      }
    },
    [workspaceId, userId],
  )
  return { uploadFile, isUploading, uploadProgress }
}
