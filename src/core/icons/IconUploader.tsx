/*
 * Takes one picture from a drop area, checks its type and size in the browser, and passes it to
 * storeIcon with the workspace, purpose and owner. The value that comes back goes to onUploaded,
 * and only then do onDone and the success toast follow. A refused picture ends in a toast before
 * anything is stored. While busy is set, a spinner stands in place of the drop area.
 */
import { FileDrop } from '#core/ui/FileDrop.tsx'
import { Spinner } from '#core/ui/Spinner.tsx'
import { toast } from '#core/ui/toast.tsx'
import { useBusy } from '#core/ui/useBusy.ts'
import { storeIcon } from './storeIcon.ts'

const types = ['image/png', 'image/jpeg', 'image/webp', 'image/gif', 'image/svg+xml']
const largest = 5 * 1024 * 1024

/**
 * Gives the message for a refused file, or undefined for one that may go on. The type is checked
 * first, and a file of exactly 5,242,880 bytes still passes.
 */
const faultOf = (file: File): string | undefined => {
  if (!types.includes(file.type)) return 'An icon is a PNG, JPEG, WebP, GIF or SVG picture.'
  return file.size > largest ? 'An icon can have at most 5 MB.' : undefined
}

interface IconUploaderProps {
  workspaceId: string
  /** What the icon is for, and whose: they name its file. */
  purpose: string
  owner: string
  /** Given the new icon's value. */
  onUploaded: (icon: string) => void
  onDone?: () => void
}

/** Takes a picture as an icon, and keeps it among the workspace's files. */
export function IconUploader({
  workspaceId,
  purpose,
  owner,
  onUploaded,
  onDone,
}: IconUploaderProps) {
  const [busy, run] = useBusy()
  const upload = async (file: File | undefined) => {
    // The list of files may be empty, and then its first entry is undefined.
    if (!file) return
    const fault = faultOf(file)
    if (fault) {
      toast.error(fault)
      return
    }
    try {
      onUploaded(await storeIcon(file, { workspaceId, purpose, owner }))
      onDone?.()
      toast.success('Icon uploaded')
    } catch (error) {
      console.error('Upload error:', error)
      toast.error('Failed to upload icon')
    }
  }
  if (busy) {
    return (
      <div className="grid h-32 place-items-center">
        <Spinner />
      </div>
    )
  }
  return (
    <FileDrop
      picks={types.join()}
      title="Drop a picture here, or choose one"
      hint="PNG, JPEG, WebP, GIF or SVG, up to 5 MB"
      onFiles={([file]) => void run(() => upload(file))}
    />
  )
}
