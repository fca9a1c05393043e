import type { NodeViewProps } from '@tiptap/react'
import { useRef, useState } from 'react'
import { toast } from '#core/ui/toast.tsx'
import { useWorkspace } from '#core/workspaces/WorkspaceProvider.tsx'
import { faultOf, type MediaKind, uploadMedia } from './uploads.ts'
import { writeAttributes } from './writeAttributes.ts'

interface UploadState {
  /** Of the file that is on its way. */
  name?: string
  progress?: number
  message?: string
  /** Waits for another try. */
  failed?: File
}

const success = { video: undefined, audio: 'Audio uploaded', file: 'File uploaded' }
const toastOf = {
  video: () => 'Failed to upload video',
  audio: (message: string) => `Failed to upload audio: ${message}`,
  file: (message: string) => message,
}

/** Puts a chosen file into an empty node. One that fails can be tried again. */
export function useMediaUpload(kind: Exclude<MediaKind, 'image'>, view: NodeViewProps) {
  const { currentWorkspace } = useWorkspace()
  const [state, setState] = useState<UploadState>({})
  const isBusy = useRef(false)

  async function upload(file: File) {
    if (isBusy.current) return
    const fault = faultOf(kind, file)
    if (fault) {
      setState({ message: fault })
      if (kind === 'file') toast.error(fault)
      return
    }
    isBusy.current = true
    setState({ name: file.name, progress: 0 })
    try {
      const report = (progress: number) => setState({ name: file.name, progress })
      const attributes = await uploadMedia(kind, file, currentWorkspace?.id, report)
      if (view.editor.isDestroyed) throw new Error(`“${file.name}” came too late for its page`)
      writeAttributes(view, kind, attributes)
      setState({})
      const told = success[kind]
      if (told) toast.success(told)
    } catch (error) {
      console.error(`[${kind}] Upload failed:`, error)
      const message = (error instanceof Error && error.message) || 'Upload failed'
      setState({ message, failed: file })
      toast.error(toastOf[kind](message))
    } finally {
      isBusy.current = false
    }
  }
  return {
    ...state,
    upload,
    retry: state.failed && (() => upload(state.failed!)),
    setMessage: (message: string | undefined) => setState({ message }),
  }
}

export type MediaUpload = ReturnType<typeof useMediaUpload>
