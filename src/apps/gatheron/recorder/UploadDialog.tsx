/*
 * Uploads a sound or video file under a title. The file is chosen first; title and privacy appear
 * with it, the title prefilled from the file's name. While the upload runs the dialog refuses to
 * close, and it closes by itself once the recording is stored.
 */
import { useState } from 'react'
import { Button } from '#core/ui/Button.tsx'
import { Checkbox } from '#core/ui/Checkbox.tsx'
import { Dialog, DialogBody, DialogClose, DialogFooter } from '#core/ui/Dialog.tsx'
import { Field } from '#core/ui/Field.tsx'
import { FileDrop } from '#core/ui/FileDrop.tsx'
import { Input } from '#core/ui/Input.tsx'
import { Progress } from '#core/ui/Progress.tsx'
import { formatFileSize } from '#lib/fileSize.ts'
import { useRecordingChoices } from './useRecordingChoices.ts'
import { useRecordingUpload } from './useRecordingUpload.ts'

interface UploadDialogProps {
  /**
   * Called with the new recording's id, after `onClose`.
   */
  onStored: (recordingId: string) => void
  onClose: () => void
}

export function UploadDialog({ onStored, onClose }: UploadDialogProps) {
  const { uploadFile, isUploading, uploadProgress } = useRecordingUpload()
  const [file, setFile] = useState<File>()
  const [title, setTitle] = useState('')
  const { keepsPrivate } = useRecordingChoices()
  // Undefined until the checkbox is touched; up to then the usual choice counts, also when it
  // changes.
  const [isPrivate = keepsPrivate, setPrivate] = useState<boolean>()
  const store = async () => {
    if (!file) return
    // A failed upload becomes undefined and ends in the next line: the dialog stays open with
    // file, title and choice, ready for another try.
    const stored = await uploadFile(file, { title, isPrivate }).catch(() => undefined)
    if (!stored) return
    onClose()
    onStored(stored.id)
  }
  return (
    <Dialog
      open
      onOpenChange={() => !isUploading && onClose()}
      title="Upload a recording"
      description="Sound and video files. A large one goes on where it broke off."
    >
      <DialogBody>
        <FileDrop
          accept="audio/*,video/*"
          title={file ? file.name : 'Drop a recording here, or choose one'}
          hint={file && formatFileSize(file.size)}
          disabled={isUploading}
          onFiles={([chosen]) => {
            // Only the first of several files is taken. An empty list clears the file, which hides
            // the fields and disables the upload.
            setFile(chosen)
            // Cuts off the last ending only: "talk.final.mp3" becomes "talk.final", and a name
            // without a dot stays whole. Another file replaces a title already typed.
            if (chosen) setTitle(chosen.name.replace(/\.[^.]*$/, ''))
          }}
        />
        {file && (
          <>
            <Field label="Title">
              <Input dir="auto" maxLength={300} value={title} onValueChange={setTitle} />
            </Field>
            <Checkbox
              label="Keep it to myself"
              description="Members hear all other recordings of the workspace."
              checked={isPrivate}
              onCheckedChange={setPrivate}
            />
          </>
        )}
        {isUploading && <Progress label="Storing" value={uploadProgress} />}
      </DialogBody>
      <DialogFooter>
        <DialogClose disabled={isUploading}>Cancel</DialogClose>
        <Button disabled={!file} busy={isUploading} onClick={store}>
          Upload
        </Button>
      </DialogFooter>
    </Dialog>
  )
}
