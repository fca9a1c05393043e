/*
 * Manages who outside can open the deck: one public link with an optional end, and personal links
 * for single email addresses. useDeckShares supplies the shares and the actions that change them,
 * and the dialog itself keeps just the two inputs of the form. The public link is shown in a box
 * of its own or, if there is none, as a button that creates it. The other shares follow as a list
 * in which the permission can be changed, the link copied and the share removed.
 */
import { Copy, Globe, Link2, Trash2, UserPlus } from 'lucide-react'
import { useState } from 'react'
import { publicLink } from '#core/data/pageSettings.ts'
import { Button } from '#core/ui/Button.tsx'
import { copyText } from '#core/ui/copyText.ts'
import { DatePicker } from '#core/ui/DatePicker.tsx'
import { Dialog, DialogBody } from '#core/ui/Dialog.tsx'
import { Field } from '#core/ui/Field.tsx'
import { Form } from '#core/ui/Form.tsx'
import { IconButton } from '#core/ui/IconButton.tsx'
import { Input } from '#core/ui/Input.tsx'
import { QueryView } from '#core/ui/QueryView.tsx'
import { Select } from '#core/ui/Select.tsx'
import { addDays, type Day, dayOf, localToday } from '#lib/day.ts'
import { useDeck } from '../editor/deckControl.ts'
import { type DeckShare, type SharePermission, useDeckShares } from '../records/shares.ts'

/** A link works through the whole of its last day. */
const endOf = (day: Day | null) => day && new Date(`${day}T23:59:59`).toISOString()
/**
 * The end that a new public link gets unless it is changed later. Created on 1 March, it ends on
 * 31 March at 23:59:59 in the user's time zone, because a date and time without a zone is read as
 * local; toISOString then turns it into UTC. An emptied date picker passes null, which endOf hands
 * on unchanged and which means no end.
 */
const usualDays = 30
/**
 * Public and personal links have the same form and differ in their token alone.
 */
const linkOf = ({ token }: DeckShare) => publicLink(`/deck/${token}`)
/**
 * Both selects of the dialog use these options. The form for a new person casts the chosen value
 * to SharePermission, so the compiler wouldn't notice a value here that the type lacks.
 */
const permissions = [
  { value: 'view', label: 'Can view' },
  { value: 'comment', label: 'Can comment' },
]

/** Who outside sees the deck, and for how long. */
export default function ShareDialog({ onClose }: { onClose: () => void }) {
  const { deck } = useDeck().lists()
  // Renamed to open because the imported function publicLink, which linkOf calls, would otherwise
  // be shadowed in here. What is left of the hook's result are the actions.
  const { query, shares, publicLink: open, ...actions } = useDeckShares(deck.id)
  const [email, setEmail] = useState('')
  // Starts with the narrower of the two permissions, so commenting has to be granted on purpose.
  const [permission, setPermission] = useState<SharePermission>('view')
  // The public link has its own box above, so it is left out of the list of people; a personal row
  // would also need an email address to show.
  const people = shares.filter((share) => !share.is_public_link)
  // Once loaded, the data given to QueryView is swapped for a list with one item. The content then
  // appears in the same way whether there are no shares or twenty, which matters because the
  // button for the first link and the form are part of it. The render function takes no argument
  // and reads open and people instead.
  return (
    <Dialog
      open
      isLive
      onOpenChange={onClose}
      title="Share Presentation"
      description="For people outside. They see the slides and no notes. Whoever is to edit is invited to the workspace."
    >
      <DialogBody className="pb-5">
        <QueryView
          query={{ ...query, data: query.data && [true] }}
          failure="The links could not be loaded."
        >
          {() => (
            <>
              {open ? (
                <div className="flex flex-col gap-3 rounded-lg border p-3">
                  <Field
                    label={
                      <span className="flex items-center gap-1.5">
                        <Globe aria-hidden className="size-4" /> Anyone with this link can view
                      </span>
                    }
                    error={
                      open.expires_at && new Date(open.expires_at) < new Date()
                        ? 'This link has ended.'
                        : undefined
                    }
                  >
                    <div className="flex gap-2">
                      <Input
                        readOnly
                        value={linkOf(open)}
                        onFocus={(event) => event.currentTarget.select()}
                      />
                      <Button
                        variant="outline"
                        onClick={() => copyText(linkOf(open), 'Link copied')}
                      >
                        <Copy aria-hidden /> Copy
                      </Button>
                    </div>
                  </Field>
                  <div className="flex items-end justify-between gap-2">
                    <Field label="Works until" help="Leave it empty for a link without an end.">
                      <DatePicker
                        min={localToday()}
                        value={open.expires_at ? dayOf(new Date(open.expires_at)) : null}
                        onValueChange={(day) =>
                          void actions.updateShare(open.id, { expires_at: endOf(day) })
                        }
                      />
                    </Field>
                    <Button
                      variant="ghost"
                      className="text-destructive"
                      onClick={() => actions.removeShare(open.id)}
                    >
                      End link
                    </Button>
                  </div>
                </div>
              ) : (
                <Button
                  variant="outline"
                  className="self-start"
                  onClick={() => actions.createPublicLink(endOf(addDays(localToday(), usualDays)))}
                >
                  <Link2 aria-hidden /> Create public link
                </Button>
              )}
              <Form
                aria-label="Share with a person"
                onSubmit={async () => {
                  // The field is cleared after the share has gone through. If the call rejects,
                  // the address stays there for another try.
                  await actions.shareWithEmail(email, permission)
                  // The permission isn't reset, so the next person starts with the one chosen
                  // last.
                  setEmail('')
                }}
              >
                <div className="flex flex-wrap items-end gap-2">
                  <Field label="Share with a person" className="min-w-48 flex-1">
                    <Input
                      type="email"
                      value={email}
                      onValueChange={setEmail}
                      placeholder="name@company.com"
                      maxLength={320}
                    />
                  </Field>
                  <Select
                    aria-label="What they may do"
                    options={permissions}
                    value={permission}
                    onValueChange={(next) => setPermission(next as SharePermission)}
                    className="w-36"
                  />
                  <Button type="submit" disabled={!email.includes('@')}>
                    <UserPlus aria-hidden /> Share
                  </Button>
                </div>
              </Form>
              {people.length > 0 && (
                <ul className="divide-y">
                  {people.map((share) => (
                    <li key={share.id} className="flex items-center gap-1.5 py-2">
                      <span className="min-w-0 flex-1 truncate">{share.email}</span>
                      <Select
                        size="sm"
                        aria-label={`What ${share.email} may do`}
                        options={permissions}
                        value={share.permission}
                        onValueChange={(next) =>
                          void actions.updateShare(share.id, { permission: next })
                        }
                        className="w-32"
                      />
                      <IconButton
                        icon={Copy}
                        size="icon-sm"
                        label="Copy their link"
                        onClick={() =>
                          copyText(
                            linkOf(share),
                            'Link copied. It opens with a code that they get by mail.',
                          )
                        }
                      />
                      <IconButton
                        icon={Trash2}
                        size="icon-sm"
                        label="Remove"
                        onClick={() => actions.removeShare(share.id)}
                      />
                    </li>
                  ))}
                </ul>
              )}
            </>
          )}
        </QueryView>
      </DialogBody>
    </Dialog>
  )
}
