/*
 * Imports a PowerPoint file, either as a new presentation or into the open one. ImportForm runs
 * the shared part: it takes a file, parses it, shows progress or a failure, and closes after
 * success. The two exported dialogs differ in the onRead they pass in, which stores the slides and
 * reports the result.
 */
import { useState } from 'react'
import { useFrame } from '#core/frame/useFrame.ts'
import { Dialog, DialogBody } from '#core/ui/Dialog.tsx'
import { FileDrop } from '#core/ui/FileDrop.tsx'
import { Notice } from '#core/ui/Notice.tsx'
import { counted } from '#core/ui/notation.ts'
import { Progress } from '#core/ui/Progress.tsx'
import { SegmentedControl } from '#core/ui/SegmentedControl.tsx'
import { toast } from '#core/ui/toast.tsx'
import { useDeck } from '../editor/deckControl.ts'
import { type ReadFile, readPptxFile } from '../files/importPptx.ts'
import { useDecks } from '../records/decks.ts'

interface ImportFormProps {
  /**
   * The dialog closes once this promise resolves. If it rejects, the dialog stays open and shows
   * the error's message. Each text given to tell replaces the progress label.
   */
  onRead: (file: ReadFile, tell: (progress: string) => void) => Promise<void>
  children?: React.ReactNode
  onClose: () => void
}

function ImportForm({ onRead, onClose, children }: ImportFormProps) {
  const [progress, setProgress] = useState('')
  const [failure, setFailure] = useState<string>()
  const take = async (file: File | undefined) => {
    // The progress text doubles as the busy flag, which also blocks closing the dialog. A text
    // passed to tell must therefore not be empty while work goes on, or a second file could be
    // taken.
    if (!file || progress) return
    setFailure(undefined)
    setProgress('Parsing PPTX...')
    try {
      const read = await readPptxFile(file)
      // Thrown rather than shown directly, so a file without slides ends in the same catch as a
      // parsing error.
      if (!read.count) throw new Error('No slides found in the PPTX file')
      await onRead(read, setProgress)
      onClose()
    } catch (error) {
      console.error('Import error:', error)
      // The fallback covers an error whose message is empty as well as one that has none.
      setFailure((error as Error).message || 'Failed to import PPTX')
    } finally {
      // Runs after success and failure alike; after a failure it brings the drop area back, so
      // another file can be tried.
      setProgress('')
    }
  }
  return (
    <Dialog
      open
      isLive
      size="sm"
      onOpenChange={() => !progress && onClose()}
      title="Import PowerPoint"
      description="Texts, shapes, tables and charts can be changed afterwards. What every slide has in common becomes their background."
    >
      <DialogBody className="pb-5">
        {children}
        {progress ? (
          <Progress label={progress} value={null} className="py-6" />
        ) : (
          <FileDrop
            accept=".pptx,.potx"
            onFiles={([file]) => take(file)}
            hint="PPTX, up to 100 MB"
          />
        )}
        {failure && (
          <Notice tone="destructive" title="The file wasn’t imported">
            {failure}
          </Notice>
        )}
      </DialogBody>
    </Dialog>
  )
}

const told = ({ count, title }: ReadFile, verb: string) =>
  toast.success(`${verb} ${counted(count, 'slide')} from “${title}”`)

/** A PowerPoint file as a presentation of its own. */
export function NewDeckImport({ onClose }: { onClose: () => void }) {
  const { open } = useFrame()
  const { createDeck } = useDecks()
  return (
    <ImportForm
      onClose={onClose}
      onRead={async (file, tell) => {
        tell('Creating presentation...')
        const { title, theme, slidesFor } = file
        // slidesFor is passed on uncalled: it takes the id of a deck, and here that id is known
        // only from createDeck.
        const id = await createDeck({ title, theme, slidesFor })
        told(file, 'Imported')
        open(`decks/${id}`)
      }}
    />
  )
}

/** Slides of a PowerPoint file in the deck that is open. */
export default function ImportDialog({ onClose }: { onClose: () => void }) {
  const deck = useDeck()
  const { slides, deck: row } = deck.lists()
  const [place, setPlace] = useState<'after' | 'end'>('after')
  return (
    <ImportForm
      onClose={onClose}
      onRead={async (file, tell) => {
        tell(`Appending ${file.count} slides...`)
        const plans = await file.slidesFor(row.id, row.workspace_id)
        // The place is worked out after the await, from the deck as it is by then and not from the
        // slides of the render. With the third slide open, index() is 2 and the new ones go in at
        // 3; at the end of five slides they go in at 5.
        deck.addSlides(plans, place === 'end' ? deck.lists().slides.length : deck.index() + 1)
        told(file, 'Appended')
      }}
    >
      {slides.length > 0 && (
        <SegmentedControl
          label="Where they go"
          value={place}
          onValueChange={setPlace}
          options={[
            { value: 'after', label: 'After this slide' },
            { value: 'end', label: 'At the end' },
          ]}
        />
      )}
    </ImportForm>
  )
}
