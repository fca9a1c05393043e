/*
 * Shows either the findings of one contract or the register of the practice's own requirements, as
 * the frame's detail says. Picking a document or a tab only calls open, and the new detail decides
 * what is drawn next. Among the findings, the stored list comes from useFindings while useScan
 * runs a new check. The scan refreshes the findings table when it ends, which is how its results
 * reach the list.
 */
import { ListChecks, ShieldCheck } from 'lucide-react'
import { useState } from 'react'
import { AiButton } from '#core/ai/AiButton.tsx'
import { AiNotice } from '#core/ai/AiNotice.tsx'
import { useFrame } from '#core/frame/useFrame.ts'
import { RegisterView } from '#core/registers/RegisterView.tsx'
import { Bar } from '#core/ui/Bar.tsx'
import { Button } from '#core/ui/Button.tsx'
import { EmptyState } from '#core/ui/EmptyState.tsx'
import { Toolbar } from '#core/ui/Page.tsx'
import { QueryView } from '#core/ui/QueryView.tsx'
import { SegmentedControl } from '#core/ui/SegmentedControl.tsx'
import { DocumentInput } from '../parts/DocumentInput.tsx'
import { PracticeMark } from '../parts/PracticeMark.tsx'
import { useJuriva } from '../parts/useJuriva.ts'
import { useFindings } from '../records/findings.ts'
import { complianceStatuses, FindingCard } from './FindingCard.tsx'
import { requirementRegister, useRequirements } from './requirements.ts'
import { useScan } from './useScan.ts'

/**
 * Stands open among the samples as long as no other document was chosen.
 */
const sampleContract = 'sample-document-merger'

/** Whether a contract has what it must have, each time with the passage that shows it. */
export default function JurivaCompliance() {
  const { scopeId, workspaceId = '', isSample, canEdit } = useJuriva()
  const { detail, open } = useFrame()
  // The detail holds either the word checklist or the id of a document, so that word can't be an
  // id. Without an id, the samples open their merger contract, and elsewhere Findings asks for a
  // document.
  const documentId = detail && detail !== 'checklist' ? detail : isSample ? sampleContract : ''
  const isList = detail === 'checklist'
  return (
    <>
      <PracticeMark />
      <SegmentedControl
        label="Show"
        className="self-start"
        value={isList ? 'checklist' : 'findings'}
        options={[
          { value: 'findings', label: 'Findings' },
          { value: 'checklist', label: 'Own requirements' },
        ]}
        onValueChange={(place) =>
          open(place === 'checklist' ? 'compliance/checklist' : 'compliance')
        }
      />
      {isList ? (
        <RegisterView register={requirementRegister} scopeId={scopeId} canEdit={canEdit} />
      ) : (
        <Findings key={documentId} documentId={documentId} workspaceId={workspaceId} />
      )}
    </>
  )
}

/**
 * The parent keys this by document, so another document mounts it anew: the chosen status, the
 * progress of a scan and its error don't carry over to the next contract.
 */
function Findings({ documentId, workspaceId }: { documentId: string; workspaceId: string }) {
  const { scopeId, isSample, canEdit } = useJuriva()
  const { open } = useFrame()
  // The status whose button is pressed. Pressing it again clears the filter.
  const [status, setStatus] = useState('')
  // Sent with a scan, and also the source of the number in the empty state, which therefore counts
  // the practice's own requirements too.
  const requirements = useRequirements(scopeId)
  const query = useFindings(documentId)
  // A scan catches its own errors and keeps them in its state, which is why the click may drop the
  // promise. Trying again after an error starts over at the first step.
  const scan = useScan(workspaceId)
  // Stays undefined until findings have arrived, so that loading isn't mixed up with an empty
  // list. With 5 compliant findings and 2 warnings, pressing Warning leaves 2 cards.
  const shown = query.data?.filter((finding) => !status || finding.status === status)
  // Counts in the whole list and not in what is shown. In the same case the buttons still read 5,
  // 2 and 0 after Warning was pressed.
  const count = (one: string) => query.data?.filter((finding) => finding.status === one).length
  return (
    <>
      <Toolbar>
        <DocumentInput
          aria-label="Document"
          className="min-w-56 max-w-96 flex-1"
          value={documentId}
          onValueChange={(id) => open(`compliance/${id}`)}
        />
        {documentId && !isSample && canEdit && (
          <AiButton
            call={scan}
            className="ml-auto"
            onClick={() => void scan.scan(documentId, requirements)}
          >
            {query.data?.length ? 'Check again' : 'Check'}
          </AiButton>
        )}
      </Toolbar>
      {!isSample && <AiNotice />}
      {scan.error && (
        <AiNotice error={scan.error} onRetry={() => scan.scan(documentId, requirements)} />
      )}
      {scan.isRunning && (
        <div role="status">
          <p className="mb-1.5">{scan.message}</p>
          <Bar fraction={scan.progress} />
        </div>
      )}
      {documentId ? (
        <>
          {Boolean(query.data?.length) && (
            <div className="flex flex-wrap gap-2">
              {Object.entries(complianceStatuses).map(([value, { label, icon: Icon, ink }]) => (
                <Button
                  key={value}
                  variant={status === value ? 'secondary' : 'outline'}
                  size="sm"
                  aria-pressed={status === value}
                  onClick={() => setStatus(status === value ? '' : value)}
                >
                  <Icon aria-hidden className={ink} /> {count(value)} {label}
                </Button>
              ))}
            </div>
          )}
          <QueryView
            query={{ ...query, data: shown }}
            failure="The findings could not be loaded."
            empty={
              scan.isRunning ? null : (
                <EmptyState
                  icon={ShieldCheck}
                  title={status ? 'None of these' : 'Not checked yet'}
                  description={`It is read for ${requirements.length} requirements. Each finding quotes the words that it is about.`}
                />
              )
            }
          >
            {(findings) => (
              <ul className="flex flex-col gap-2">
                {findings.map((finding) => (
                  <li key={finding.id}>
                    <FindingCard finding={finding} />
                  </li>
                ))}
              </ul>
            )}
          </QueryView>
        </>
      ) : (
        <EmptyState
          icon={ListChecks}
          title="Which contract?"
          description="Choose a document to see what it was found to lack, or to check it."
        />
      )}
    </>
  )
}
