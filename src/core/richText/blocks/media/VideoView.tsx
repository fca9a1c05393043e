import type { NodeViewProps } from '@tiptap/react'
import { Video } from 'lucide-react'
import { normalizeVideoLink, videoEmbedUrl } from '#lib/richText/videoEmbedUrl.ts'
import { LinkForm } from './LinkForm.tsx'
import { MediaFrame } from './MediaFrame.tsx'
import { UploadForm } from './UploadForm.tsx'
import { useMediaUpload } from './useMediaUpload.ts'
import { useSignedFile } from './useSignedFile.ts'
import { VideoPlayer } from './VideoPlayer.tsx'

export function VideoView(view: NodeViewProps) {
  const { node, editor, updateAttributes } = view
  const { src, url } = node.attrs
  const upload = useMediaUpload('video', view)
  const address = useSignedFile(node.attrs)
  const hasVideo = Boolean(src || url)
  const embed = (typed: string) => {
    const link = normalizeVideoLink(typed)
    const isKnown = videoEmbedUrl(link) !== undefined
    if (isKnown) updateAttributes({ url: link })
    else upload.setMessage('Paste a link to a YouTube, Vimeo or Loom video')
    return isKnown
  }
  return (
    <MediaFrame {...view} label="Video" isSizable={hasVideo}>
      {hasVideo || !editor.isEditable ? (
        <VideoPlayer attributes={node.attrs} address={address} />
      ) : (
        <UploadForm icon={Video} title="Add a video" accept="video/*" upload={upload}>
          <LinkForm
            label="Video link"
            placeholder="YouTube, Vimeo or Loom link"
            action="Embed"
            onLink={embed}
          />
        </UploadForm>
      )}
    </MediaFrame>
  )
}
