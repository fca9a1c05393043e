import type { NodeViewProps } from '@tiptap/react'
import { AudioLines } from 'lucide-react'
import { toast } from '#core/ui/toast.tsx'
import { LinkForm } from './LinkForm.tsx'
import { MediaFrame } from './MediaFrame.tsx'
import { UploadForm } from './UploadForm.tsx'
import { useMediaUpload } from './useMediaUpload.ts'
import { useSignedFile } from './useSignedFile.ts'
import { AudioPlayer } from './VideoPlayer.tsx'
import { writeAttributes } from './writeAttributes.ts'

/** Why an address can't be a recording's, if so. */
function linkFault(address: string): string | undefined {
  if (!address) return 'Paste an audio URL'
  return /^https?:\/\//i.test(address) ? undefined : 'Audio URL must start with http:// or https://'
}

export function AudioView(view: NodeViewProps) {
  const { node, editor } = view
  const upload = useMediaUpload('audio', view)
  const address = useSignedFile(node.attrs)
  const embed = (typed: string) => {
    const url = typed.trim()
    const fault = linkFault(url)
    upload.setMessage(fault)
    if (fault) return false
    writeAttributes(view, 'audio', {
      url,
      src: null,
      name: 'Audio',
      mimeType: null,
      size: 0,
      'data-s3-key': null,
      'data-s3-app': null,
      'data-s3-workspace': null,
    })
    toast.success('Audio embedded')
    return true
  }
  return (
    <MediaFrame {...view} label="Audio">
      {node.attrs.src || node.attrs.url || !editor.isEditable ? (
        <AudioPlayer attributes={node.attrs} address={address} />
      ) : (
        <UploadForm icon={AudioLines} title="Add a recording" accept="audio/*" upload={upload}>
          <LinkForm label="Audio link" action="Embed" onLink={embed} />
        </UploadForm>
      )}
    </MediaFrame>
  )
}
