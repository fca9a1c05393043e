/*
 * Takes one file by click or by drop, checks its size and hands it to onFile, showing a spinner
 * meanwhile. Both ways lead into take, which ends in success, in a message, or in a file that
 * waits for the connection. A waiting file is sent through take again when the browser reports
 * that it is online.
 */
import { FileCheck, Upload } from 'lucide-react'
import { useEffect, useEffectEvent, useState } from 'react'
import { Spinner } from '#core/ui/Spinner.tsx'

interface FileAnswerProps {
  label: string
  /** The name of the file that is there. */
  name: string | undefined
  /** With the dot, as in ".pdf"; any kind without. */
  types?: readonly string[]
  /**
   * Counted in steps of 1024: 10 allows 10 * 1024 * 1024 = 10,485,760 bytes, and a file of exactly
   * that size still passes.
   */
  mostMB: number
  words?: { choose: string; tooLarge: string }
  /** Stores a file, or says why it couldn't. */
  onFile: (file: File) => Promise<unknown>
}

const usualWords = {
  choose: 'Click to upload or drag and drop',
  tooLarge: 'This file is too large.',
}

/** A file to send with the other answers. It is on its way as soon as it was chosen. */
export function FileAnswer(props: FileAnswerProps) {
  const { label, name, types = [], mostMB, words = usualWords, onFile } = props
  const [isBusy, setBusy] = useState(false)
  const [failure, setFailure] = useState<string>()
  /** Chosen while there was no connection. */
  const [waiting, setWaiting] = useState<File>()
  const take = async (file: File | undefined) => {
    // The disabled input stops clicks while a file is on its way, but not drops on the label, so
    // the check is needed here too. A cancelled file dialog gives no file.
    if (!file || isBusy) return
    if (file.size > mostMB * 1024 * 1024) return setFailure(words.tooLarge)
    setBusy(true)
    setFailure(undefined)
    setWaiting(undefined)
    try {
      await onFile(file)
    } catch (error) {
      // Offline, the failure is put down to the connection and the file is kept; online, the
      // message of the error is shown.
      if (navigator.onLine) setFailure((error as Error).message)
      else setWaiting(file)
    } finally {
      setBusy(false)
    }
  }
  // Reads the latest waiting file, isBusy and props when the event comes, so the effect need not
  // depend on them.
  const send = useEffectEvent(() => void take(waiting))
  useEffect(() => {
    if (!waiting) return
    window.addEventListener('online', send)
    return () => window.removeEventListener('online', send)
  }, [waiting])
  const Icon = name ? FileCheck : Upload
  return (
    <div>
      <label
        onDragOver={(event) => event.preventDefault()}
        onDrop={(event) => {
          // Without this the browser would open the dropped file in place of the page.
          event.preventDefault()
          void take(event.dataTransfer.files[0])
        }}
        className="flex min-h-32 cursor-pointer flex-col items-center justify-center gap-2 rounded-lg border border-input border-dashed bg-field p-4 text-center text-lg hover:bg-muted has-focus-visible:outline-2 has-focus-visible:outline-ring"
      >
        <input
          type="file"
          aria-label={label}
          accept={types.join(',') || undefined}
          disabled={isBusy}
          onChange={(event) => {
            void take(event.target.files?.[0])
            // The same file can be chosen once more.
            event.target.value = ''
          }}
          className="sr-only"
        />
        {isBusy || waiting ? (
          <Spinner className="size-6" />
        ) : (
          <Icon aria-hidden className="size-6 text-muted-foreground" />
        )}
        <span className="wrap-anywhere">{waiting?.name ?? name ?? words.choose}</span>
        <span className="flex flex-wrap justify-center gap-1.5 text-base text-muted-foreground">
          {types.map((type) => (
            <span key={type} className="rounded-sm bg-accent px-1.5">
              {type.replace('.', '').toUpperCase()}
            </span>
          ))}
          <span>Max {mostMB}MB</span>
        </span>
      </label>
      {failure && (
        <p role="alert" className="mt-2 text-base text-destructive">
          {failure}
        </p>
      )}
    </div>
  )
}
