import type { NodeViewProps } from '@tiptap/react'
import { Paperclip } from 'lucide-react'
import { useState } from 'react'
import { toast } from '#core/ui/toast.tsx'
import { FileCard } from './FileCard.tsx'
import { storedFileOf } from './fileAddress.ts'
import { MediaFrame } from './MediaFrame.tsx'
import { UploadForm } from './UploadForm.tsx'
import { useMediaUpload } from './useMediaUpload.ts'
import { useSignedFile } from './useSignedFile.ts'

export function FileNode(view: NodeViewProps) {
  const { node, editor, updateAttributes } = view
  const { attrs } = node
  const upload = useMediaUpload('file', view)
  const address = useSignedFile(attrs)
  // Readers open a preview for themselves; writers for everyone.
  const [isOpenHere, setOpenHere] = useState<boolean>()
  const isOpen = isOpenHere ?? attrs.previewExpanded === true
  const toggle = () =>
    editor.isEditable ? updateAttributes({ previewExpanded: !isOpen }) : setOpenHere(!isOpen)
  return (
    <MediaFrame {...view} label="File">
      {attrs.url || storedFileOf(attrs) || !editor.isEditable ? (
        <FileCard
          attributes={attrs}
          address={address}
          isOpen={isOpen}
          onToggle={toggle}
          onFault={(message) => toast.error(message)}
        />
      ) : (
        <UploadForm icon={Paperclip} title="Add a file" upload={upload} />
      )}
    </MediaFrame>
  )
}
