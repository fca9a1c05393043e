/*
 * Takes in one picture, or shows the present one with a way to remove it. A file goes through
 * take, which checks its size, uploads it and reports the result to the parent. The parent owns
 * the value, so the picture appears once it hands the new value back.
 */
import { Trash2 } from 'lucide-react'
import { useState } from 'react'
import { Button } from '#core/ui/Button.tsx'
import { FileDrop } from '#core/ui/FileDrop.tsx'
import { toast } from '#core/ui/toast.tsx'
import { useInquira } from '../parts/useInquira.ts'
import { mediaAddress } from '../player/formLook.ts'
import { tooLarge, uploadMedia } from '../records/media.ts'

interface PictureUploadProps {
  value: string | undefined
  /**
   * The limit in megabytes, used for the hint, the check before the upload and the upload itself.
   */
  mostMB: number
  /** "Logo", as in "Logo must be under 2 MB". */
  noun: string
  extension: string
  /**
   * Gets what uploadMedia returned, or undefined when the picture is removed.
   */
  onChange: (address: string | undefined) => void
}

/** A picture of the form's own. */
export function PictureUpload({ value, mostMB, noun, extension, onChange }: PictureUploadProps) {
  const { userId = '' } = useInquira()
  const [isBusy, setBusy] = useState(false)
  const take = async (file: File | undefined) => {
    if (!file) return
    // Checked before anything is sent, and before the drop area is disabled.
    if (tooLarge(file, mostMB)) return toast.error(`${noun} must be under ${mostMB} MB`)
    setBusy(true)
    try {
      onChange(await uploadMedia(userId, file, { mostMB, kind: 'image/', extension }))
    } catch (error) {
      console.error('Upload failed:', error)
      toast.error('Upload failed. Please try again.', { description: (error as Error).message })
    } finally {
      // Runs after success and failure alike; otherwise a failed upload would leave the drop area
      // disabled.
      setBusy(false)
    }
  }
  // The stored value is turned into something an img can show. If that yields nothing, the drop
  // area comes up instead.
  const address = mediaAddress(value)
  if (!address) {
    return (
      <FileDrop
        accept="image/png,image/jpeg,image/webp,image/gif"
        hint={`Up to ${mostMB} MB`}
        disabled={isBusy}
        onFiles={([file]) => void take(file)}
      />
    )
  }
  return (
    <div className="flex items-center gap-3 rounded-md border p-2">
      <img src={address} alt={noun} className="h-14 min-w-0 flex-1 object-contain" />
      <Button variant="ghost" size="sm" onClick={() => onChange(undefined)}>
        <Trash2 aria-hidden /> Remove
      </Button>
    </div>
  )
}
