/*
 * Lists the envelopes sent out for signing as cards, and shows the details of the one named in the
 * address beside them. Search and status narrow the loaded list in the browser, without a new
 * query. Selecting a card changes the address, and the selection is read back from there.
 * Reminders and downloads are handed to the cards as callbacks, so a card needs to know nothing of
 * Inkseal.
 */
import { Signature } from 'lucide-react'
import { useState } from 'react'
import { readAgreementFile, remindSigners } from '#apps/inkseal/public.ts'
import { saveFile } from '#core/files/saveFile.ts'
import { useFrame } from '#core/frame/useFrame.ts'
import { cn } from '#core/ui/cn.ts'
import { EmptyState } from '#core/ui/EmptyState.tsx'
import { Toolbar } from '#core/ui/Page.tsx'
import { QueryView } from '#core/ui/QueryView.tsx'
import { SearchField } from '#core/ui/SearchField.tsx'
import { Select } from '#core/ui/Select.tsx'
import { fileNamePart, matchesSearch } from '#lib/text.ts'
import { useMatterNames } from '../parts/MatterInput.tsx'
import { PracticeMark } from '../parts/PracticeMark.tsx'
import { useJuriva } from '../parts/useJuriva.ts'
import { type LegalEnvelope, useEnvelopes } from '../records/envelopes.ts'
import { EnvelopeDetail } from './EnvelopeDetail.tsx'
import { envelopeStatuses } from './envelopeStatuses.ts'
import { JurivaEnvelopeCard } from './JurivaEnvelopeCard.tsx'

async function download({ document, file }: LegalEnvelope) {
  // An envelope without a file has nothing to save, so the call ends quietly.
  if (!file) return
  // The file is read before anything is saved, so a failed read saves nothing. If no usable name
  // is left of the title, the file is called 'document.pdf'.
  saveFile(`${fileNamePart(document) || 'document'}.pdf`, await readAgreementFile(file))
}

/** The papers that went out to be signed. */
export default function JurivaESign() {
  // Here isSample is a value for the whole practice, not the function that tests a single id. It
  // withholds the reminder callback, as a missing right to edit does.
  const { scopeId, canEdit, isSample } = useJuriva()
  const { detail, open } = useFrame()
  const [search, setSearch] = useState('')
  const [status, setStatus] = useState('')
  const names = useMatterNames()
  const query = useEnvelopes(scopeId)
  // Both conditions must hold, and an empty status lets every envelope through. The search covers
  // the document's title and the signers' names, but not their addresses. While nothing is loaded
  // the result stays undefined, which is different from an empty list.
  const shown = query.data?.filter(
    (envelope) =>
      (!status || envelope.status === status) &&
      matchesSearch(search, [envelope.document, ...envelope.signers.map(({ name }) => name)]),
  )
  // Looked up in the whole list, not the filtered one, so the details stay open beside the other
  // cards when a filter hides the selected card. An unknown id selects nothing, and the grid keeps
  // its single column.
  const selected = query.data?.find(({ id }) => id === detail)
  return (
    <>
      <PracticeMark />
      <Toolbar>
        <SearchField label="Search signatures" value={search} onValueChange={setSearch} />
        <Select
          aria-label="Status"
          className="w-36"
          value={status}
          onValueChange={setStatus}
          options={[
            { value: '', label: 'All' },
            ...Object.entries(envelopeStatuses).map(([value, { label }]) => ({ value, label })),
          ]}
        />
      </Toolbar>
      <QueryView
        query={{ ...query, data: shown }}
        failure="The signatures could not be loaded."
        empty={
          <EmptyState
            icon={Signature}
            title={search || status ? 'Nothing like this was sent' : 'Nothing is out to be signed'}
            description="Send a document from its editor. Who has signed shows here."
            actionLabel="Documents"
            onAction={() => open('documents')}
          />
        }
      >
        {(envelopes) => (
          <div
            className={cn(
              'grid grid-cols-1 items-start gap-4',
              selected && '@4xl/view:grid-cols-[1fr_24rem]',
            )}
          >
            <ul className="grid grid-cols-[repeat(auto-fill,minmax(min(100%,18rem),1fr))] gap-3">
              {envelopes.map((envelope) => (
                <li key={envelope.id}>
                  <JurivaEnvelopeCard
                    envelope={envelope}
                    matterNumber={names.find(([id]) => id === envelope.matterId)?.[2]}
                    isSelected={envelope.id === selected?.id}
                    onSelect={(id) => open(`esign/${id}`)}
                    onRemind={canEdit && !isSample ? ({ id }) => remindSigners(id) : undefined}
                    onDownload={download}
                  />
                </li>
              ))}
            </ul>
            {selected && (
              <div className="@max-4xl/view:order-first">
                <EnvelopeDetail key={selected.id} envelope={selected} />
              </div>
            )}
          </div>
        )}
      </QueryView>
    </>
  )
}
