/*
 * Lists the elements of all slides with a text that contains the search, ignoring case, and lets
 * the user jump to them. With the right to edit, one element or all of them can have the text
 * replaced. The matches aren't kept in state: each render derives them from the slides and the
 * search, so both ways of replacing work on the list that is on screen. A single replacement goes
 * through deck.setElements for one slide, while replacing all goes through one changeSlides call
 * for the whole deck.
 */
import { useState } from 'react'
import { Button } from '#core/ui/Button.tsx'
import { Dialog, DialogBody, DialogFooter } from '#core/ui/Dialog.tsx'
import { Field } from '#core/ui/Field.tsx'
import { Input } from '#core/ui/Input.tsx'
import { counted } from '#core/ui/notation.ts'
import { toast } from '#core/ui/toast.tsx'
import { useDeck } from '../editor/deckControl.ts'
import { textsOf, withReplaced } from '../model/replaceText.ts'

/** Finds a text in the whole deck, and puts another one in its place. */
export default function FindReplace({ onClose }: { onClose: () => void }) {
  const deck = useDeck()
  const { slides, canEdit, changeSlides } = deck.lists()
  const [search, setSearch] = useState('')
  const [replacement, setReplacement] = useState('')
  // An empty search stays falsy and gives no matches below; without that check every text would
  // match, since each string includes the empty one.
  const wanted = search.toLowerCase()
  const found = wanted
    ? slides.flatMap((slide, index) =>
        slide.elements.flatMap((element) => {
          // Only the first matching text of an element is kept. An element with three matching
          // texts gives one entry, so the numbers shown count elements, not occurrences.
          const text = textsOf(element).find((each) => each.toLowerCase().includes(wanted))
          return text === undefined ? [] : [{ slide, index, element, text }]
        }),
      )
    : []
  const replaceAll = () => {
    // Matches on the same slide carry the same slide object, so the Set leaves each slide once:
    // three matches on two slides give two entries.
    const changed = [...new Set(found.map(({ slide }) => slide))].map((slide) => {
      // Elements without a match pass through withReplaced too, so the array holds the slide's
      // full list of elements. It gets the search as typed, not the lowercase form.
      const elements = slide.elements.map((element) => withReplaced(element, search, replacement))
      return [slide.id, { elements }] as const
    })
    changeSlides({ changed: new Map(changed) })
    // The count belongs to the render in which the button was pressed, so it tells how many
    // matched before the change.
    toast.success(`Replaced in ${counted(found.length, 'element')}`)
  }
  return (
    <Dialog open isLive size="sm" onOpenChange={onClose} title="Find & Replace">
      <DialogBody>
        <Field label="Find">
          <Input autoFocus value={search} onValueChange={setSearch} />
        </Field>
        {canEdit && (
          <Field label="Replace with">
            <Input value={replacement} onValueChange={setReplacement} />
          </Field>
        )}
        {search && (
          <div>
            <p className="mb-1 text-muted-foreground text-xs">
              {found.length ? `In ${counted(found.length, 'element')}` : 'Nothing found'}
            </p>
            <ul className="max-h-64 overflow-y-auto">
              {found.slice(0, 200).map(({ slide, index, element, text }) => (
                <li key={`${slide.id} ${element.id}`} className="flex items-center gap-1">
                  <button
                    type="button"
                    className="min-w-0 flex-1 truncate rounded-md px-2 py-1.5 text-left hover:bg-accent"
                    onClick={() => {
                      // The slide is opened first, because the element to select stands on that
                      // one.
                      deck.goTo(index)
                      deck.stage.select([element.id])
                    }}
                  >
                    <span className="mr-2 text-muted-foreground tabular-nums">{index + 1}</span>
                    {text.slice(0, 200)}
                  </button>
                  {canEdit && (
                    <Button
                      variant="ghost"
                      size="sm"
                      onClick={() =>
                        deck.setElements(
                          slide.elements.map((each) =>
                            each.id === element.id ? withReplaced(each, search, replacement) : each,
                          ),
                          slide.id,
                        )
                      }
                    >
                      Replace
                    </Button>
                  )}
                </li>
              ))}
            </ul>
          </div>
        )}
      </DialogBody>
      {canEdit ? (
        <DialogFooter>
          <Button disabled={!found.length} onClick={replaceAll}>
            Replace all
          </Button>
        </DialogFooter>
      ) : (
        <div className="h-5" />
      )}
    </Dialog>
  )
}
