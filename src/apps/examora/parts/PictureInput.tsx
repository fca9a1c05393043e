/*
 * Lets somebody choose, replace or remove a picture and reports the path of the stored file to the
 * parent. A file from the picker and a logo from KnownLogo take the same way through `take`:
 * upload first, then `onChange` with the new key. The component keeps no path of its own, so the
 * preview changes once the parent passes the new one back.
 */
import { ImagePlus, X } from 'lucide-react'
import { useRef } from 'react'
import { useS3Upload } from '#core/files/useS3Upload.ts'
import { Button } from '#core/ui/Button.tsx'
import { IconButton } from '#core/ui/IconButton.tsx'
import { toast } from '#core/ui/toast.tsx'
import { KnownLogo } from '#core/workspaces/KnownLogo.tsx'
import { useExamora } from './useExamora.ts'
import { usePicture } from './usePicture.ts'

interface PictureInputProps {
  /** Where the file lies, or nothing. */
  path: string
  /**
   * May return a promise. After an upload it is awaited, so `take` ends once the parent is done.
   */
  onChange: (path: string) => unknown
  /** Proposes the logo that another app has already. */
  isLogo?: boolean
}

/** A picture that candidates see. */
export function PictureInput({ path, onChange, isLogo }: PictureInputProps) {
  const { workspaceId } = useExamora()
  const { upload, isUploading, lastError } = useS3Upload('examora', workspaceId)
  const url = usePicture(path)
  // The file input is hidden, and the visible button clicks it through this ref.
  const picker = useRef<HTMLInputElement>(null)
  // Closing the picker without a choice can give no file, and then the picture stays as it is.
  const take = async (file: File | undefined) => {
    if (!file) return
    // Candidates get its address, and "eiffel-tower.png" would be the answer.
    const stored = await upload(`images/${crypto.randomUUID()}`, file)
    // The parent hears of a new picture after it is stored. If the upload gives nothing back, the
    // old path stays and a message tells why.
    if (stored) await onChange(stored.key)
    else toast.error('The picture was not stored', { description: lastError()?.message })
  }
  return (
    <div className="flex flex-wrap items-center gap-3">
      <input
        ref={picker}
        type="file"
        accept="image/png,image/jpeg,image/webp"
        className="hidden"
        onChange={({ target }) => {
          void take(target.files?.[0])
          // Emptied after the file was taken out, because browsers report no change when the same
          // file is chosen again, for instance after a failed upload.
          target.value = ''
        }}
      />
      {url && (
        <img src={url} alt="" className="h-12 max-w-40 rounded-md border bg-white object-contain" />
      )}
      <Button variant="outline" busy={isUploading} onClick={() => picker.current?.click()}>
        <ImagePlus aria-hidden /> {path ? 'Another picture' : 'Choose a picture'}
      </Button>
      {path && <IconButton icon={X} label="Remove the picture" onClick={() => onChange('')} />}
      {isLogo && !path && <KnownLogo workspaceId={workspaceId} onFile={take} />}
    </div>
  )
}
