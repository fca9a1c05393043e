/*
 * Shows the facts of one deal as fields that can be edited, and saves each change through
 * updateDeal without a save button. Text fields and the value go through drafts, which send the
 * earlier value along with the new one, while pickers, selects and labels write straight through
 * set. The probability slider holds its number locally until it is let go. Related deals are
 * worked out from the deals already loaded, and Attachments keeps its own list of files by deal
 * id. Without canEdit the fields are disabled and the buttons for files are left out.
 */
import { Paperclip, Trash2 } from 'lucide-react'
import { useId, useMemo, useState } from 'react'
import { useColleagues } from '#core/talk/useColleagues.ts'
import { Button } from '#core/ui/Button.tsx'
import { Combobox } from '#core/ui/Combobox.tsx'
import { CurrencyPicker } from '#core/ui/CurrencyPicker.tsx'
import { DatePicker } from '#core/ui/DatePicker.tsx'
import { Field } from '#core/ui/Field.tsx'
import { IconButton } from '#core/ui/IconButton.tsx'
import { Input, Textarea } from '#core/ui/Input.tsx'
import { NumericInput } from '#core/ui/NumericInput.tsx'
import { Select } from '#core/ui/Select.tsx'
import { Slider } from '#core/ui/Slider.tsx'
import { useBusy } from '#core/ui/useBusy.ts'
import { useDraft } from '#core/ui/useDraft.ts'
import { type Contact, type Deal, priorities } from '#lib/deals/deal.ts'
import { pastNoonIn } from '#lib/deals/noon.ts'
import { formatFileSize } from '#lib/fileSize.ts'
import { capitalize } from '#lib/text.ts'
import { dayIn } from '#lib/zone.ts'
import { ContactInput } from '../parts/ContactInput.tsx'
import { DealRows } from '../parts/DealRows.tsx'
import { LabelChoice } from '../parts/LabelChoice.tsx'
import { SourceField } from '../parts/SourceField.tsx'
import { useFigure } from '../parts/useFigure.ts'
import { useCrm } from '../records/crm.ts'
import { attachFile, attachments, openAttachment } from './attachments.ts'
import { CustomFields } from './CustomFields.tsx'

/**
 * The parts of a deal that are edited as plain text. A key added here is saved trimmed, as notes
 * is the one exception in useDealText.
 */
type TextKey = 'contactName' | 'contactEmail' | 'companyName' | 'notes'

/**
 * Ties one text of the deal to a draft, whose save writes that one key and leaves the rest of the
 * deal alone. “ Ann ” is saved as “Ann”, but notes keep the spaces and line breaks at their ends.
 */
function useDealText(deal: Deal, key: TextKey) {
  const { updateDeal } = useCrm()
  // When there is no earlier text, undefined is passed in place of an object. An object with an
  // undefined value in it would say instead that the earlier text was known to be undefined.
  return useDraft(deal[key], (text, seen) =>
    updateDeal(
      deal.id,
      { [key]: key === 'notes' ? text : text.trim() },
      seen === undefined ? undefined : { [key]: seen },
    ),
  )
}

/** What a deal is about. Every change is saved by itself. */
export function DealFacts({ deal }: { deal: Deal }) {
  // The closing day is read from closedAt in zone and turned back into a moment in the same zone.
  // Two different zones could show a picked day as the one before or after it. A cleared closing
  // day is ignored, so a closed deal keeps its date, while a cleared expected day is saved as
  // empty text.
  const { canEdit, deals, contacts, isSample, zone, updateDeal } = useCrm()
  const colleagues = useColleagues()
  // For choices made in one step. No earlier value goes along here, unlike in the drafts below.
  const set = (change: Partial<Deal>) => updateDeal(deal.id, change)
  const contactName = useDealText(deal, 'contactName')
  const contactEmail = useDealText(deal, 'contactEmail')
  const companyName = useDealText(deal, 'companyName')
  const notes = useDealText(deal, 'notes')
  // Takes over a picked contact: the draft of the name, then the deal itself. The company follows
  // only when it was empty or came from the contact before.
  const takeContact = (contact: Contact) => {
    // Has to be looked up before the write below, which replaces deal.contactId.
    const before = contacts.find(({ id }) => id === deal.contactId)
    // If the deal says “North” and the former contact’s company is “North”, the new contact’s
    // company takes its place. If somebody had typed “South” instead, “South” stays. Without a
    // former contact there is nothing to compare with, so a company that is filled in stays too.
    const isTheirs = !deal.companyName || deal.companyName === before?.company
    // The field shows the draft and not deal.contactName, so the picked name must go there as well
    // as into the deal.
    contactName.onChange({ target: { value: contact.name } })
    // One write for the whole contact, so that id, name and address change together. When the
    // company is to stay, false is spread here, which adds no key at all.
    set({
      contactId: contact.id,
      contactName: contact.name,
      contactEmail: contact.email,
      ...(isTheirs && { companyName: contact.company }),
    })
  }
  // Set only while the slider is being moved; undefined means that the deal’s own figure is shown.
  // It is tested with ??, so that a 0 under the finger counts as a figure.
  const [probability, setProbability] = useState<number>()
  // Only undefined means that there is no earlier value: an earlier value of 0 is passed on like
  // any other.
  const value = useFigure(deal.value, (value, seen) =>
    updateDeal(deal.id, { value }, seen === undefined ? undefined : { value: seen }),
  )
  // Deals that share the contact or the company, without the deal itself. An id has to be filled
  // in before it is compared, or two deals that both lack a contact would count as related. The
  // heading counts all of them while the list stops at 20, so 25 matches give “(25)” above 20
  // rows.
  const related = useMemo(
    () =>
      deals.filter(
        (other) =>
          other.id !== deal.id &&
          ((deal.contactId && other.contactId === deal.contactId) ||
            (deal.companyId && other.companyId === deal.companyId)),
      ),
    [deals, deal],
  )

  return (
    <div className="flex flex-col gap-5 pt-4">
      <fieldset disabled={!canEdit} className="grid grid-cols-2 gap-3">
        <Field label="Value" className="col-span-2" disabled={!canEdit}>
          <NumericInput
            currency={deal.currency}
            {...value}
            onKeyDown={({ key }) => {
              // Enter ends the entry through the same handler that the input gets for leaving it.
              if (key === 'Enter') value.onLeave()
            }}
            suffix={
              <CurrencyPicker
                variant="adornment"
                value={deal.currency}
                disabled={!canEdit}
                onChange={(currency) => set({ currency })}
              />
            }
          />
        </Field>
        <Field label="Contact" disabled={!canEdit}>
          <ContactInput
            value={contactName.value}
            disabled={!canEdit}
            onValueChange={(value) => contactName.onChange({ target: { value } })}
            onBlur={contactName.onBlur}
            onPick={takeContact}
          />
        </Field>
        <Field label="E-mail" disabled={!canEdit}>
          <Input type="email" {...contactEmail} />
        </Field>
        <Field label="Company" disabled={!canEdit}>
          <Input {...companyName} />
        </Field>
        <Field label="Expected close" disabled={!canEdit}>
          <DatePicker
            value={deal.expectedCloseDate || null}
            disabled={!canEdit}
            onDone={(day) => set({ expectedCloseDate: day ?? '' })}
          />
        </Field>
        {deal.closedAt && (
          <Field label={deal.outcome === 'won' ? 'Won on' : 'Lost on'} disabled={!canEdit}>
            <DatePicker
              value={dayIn(zone, deal.closedAt)}
              max={dayIn(zone)}
              disabled={!canEdit}
              onDone={(day) => day && set({ closedAt: pastNoonIn(zone, day) })}
            />
          </Field>
        )}
        <Field label="Priority" disabled={!canEdit}>
          <Select
            value={deal.priority}
            disabled={!canEdit}
            onValueChange={(priority) => set({ priority })}
            options={priorities.map((each) => ({ value: each, label: capitalize(each) }))}
          />
        </Field>
        {!isSample && (
          <Field label="Owner" disabled={!canEdit}>
            <Combobox
              value={deal.ownerId || null}
              disabled={!canEdit}
              placeholder="Nobody"
              searchPlaceholder="Search team..."
              emptyText="No members found"
              onValueChange={(ownerId) => set({ ownerId })}
              options={colleagues.map(({ userId, name, role }) => ({
                value: userId,
                text: name,
                detail: capitalize(role),
              }))}
            />
          </Field>
        )}
        <SourceField
          value={deal.sourceId ?? ''}
          disabled={!canEdit}
          onChange={(sourceId) => set({ sourceId })}
        />
        <Field label="Probability" className="col-span-2" disabled={!canEdit}>
          <Slider
            value={probability ?? deal.probability}
            disabled={!canEdit}
            step={5}
            format={{ style: 'unit', unit: 'percent' }}
            onValueChange={setProbability}
            onValueCommitted={(next) => {
              set({ probability: next })
              // Lets the slider follow the deal again. If the number were kept, it would hide each
              // later change of the probability, such as one by a colleague.
              setProbability(undefined)
            }}
          />
        </Field>
      </fieldset>
      <LabelChoice
        labels={deal.labels}
        disabled={!canEdit}
        onChange={(labels) => set({ labels })}
      />
      <Field label="Notes" disabled={!canEdit}>
        <Textarea {...notes} />
      </Field>
      {!isSample && <CustomFields dealId={deal.id} currency={deal.currency} />}
      {!isSample && <Attachments dealId={deal.id} />}
      <section>
        <h2 className="mb-1 font-medium">Related Deals ({related.length})</h2>
        <DealRows
          deals={related.slice(0, 20)}
          empty="Deals with the same contact or company will appear here"
        />
      </section>
    </div>
  )
}

/**
 * Files of one deal. The visible button only clicks the hidden file input, which opens the
 * browser’s own file dialog, and the input’s change handler does the attaching.
 */
function Attachments({ dealId }: { dealId: string }) {
  const { workspaceId = '', canEdit } = useCrm()
  const { rows } = attachments.useList(dealId)
  const [isBusy, run] = useBusy()
  // Joins the button to its input, and stays unique if the component is on the page more than
  // once.
  const input = useId()
  return (
    <section className="flex flex-col gap-1">
      <header className="flex items-center justify-between">
        <h2 className="font-medium">Files ({rows.length})</h2>
        {canEdit && (
          <Button
            variant="ghost"
            size="sm"
            busy={isBusy}
            onClick={() => document.getElementById(input)?.click()}
          >
            <Paperclip aria-hidden />
            Attach
          </Button>
        )}
        <input
          id={input}
          type="file"
          multiple
          hidden
          aria-label="Attach files"
          onChange={({ target }) => {
            // Copied into an array first, because clearing the input on the next line also empties
            // its selection.
            const files = [...(target.files ?? [])]
            // Without this, choosing the same file a second time would leave the input unchanged,
            // and the browser would fire no change event.
            target.value = ''
            run(async () => {
              // One after the other, in the order of the selection. If one attachFile rejects, the
              // loop ends there: those before it have been attached, and those after it are not
              // tried.
              for (const file of files) await attachFile({ workspaceId, dealId, file })
            })
          }}
        />
      </header>
      <ul>
        {rows.map(({ id, file_name, file_size, file_key }) => (
          <li key={id} className="flex h-8 items-center gap-2">
            <button
              type="button"
              onClick={() => void openAttachment(workspaceId, { file_key, file_name })}
              className="min-w-0 flex-1 truncate text-left hover:underline"
            >
              {file_name}
            </button>
            <span className="text-muted-foreground text-xs">{formatFileSize(file_size)}</span>
            {canEdit && (
              <IconButton
                icon={Trash2}
                size="icon-sm"
                label={`Remove ${file_name}`}
                onClick={() => void attachments.remove(id)}
              />
            )}
          </li>
        ))}
      </ul>
    </section>
  )
}
