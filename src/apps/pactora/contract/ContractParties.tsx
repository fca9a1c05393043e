/*
 * Lists the parties of a contract with the state of their signatures, and opens the dialogs for
 * editing them or recording a signature on paper. What a row offers follows from the right to
 * change the contract, its status and whether somebody has signed. The rows only receive the
 * handlers that apply, so a missing handler means a missing action. The dialogs read the same
 * query as the list.
 */
import { UserPlus, UsersRound } from 'lucide-react'
import { useState } from 'react'
import { callDatabase } from '#core/data/functions.ts'
import { write } from '#core/data/write.ts'
import { Button } from '#core/ui/Button.tsx'
import { confirm } from '#core/ui/confirm.tsx'
import { EmptyHint } from '#core/ui/EmptyState.tsx'
import { Section } from '#core/ui/Page.tsx'
import { QueryView } from '#core/ui/QueryView.tsx'
import { usePactora } from '../parts/usePactora.ts'
import type { Contract } from '../records/contracts.ts'
import { type ContractParty, parties } from '../records/parties.ts'
import { PaperSignatureDialog } from './PaperSignatureDialog.tsx'
import { PartyDialog } from './PartyDialog.tsx'
import { SignerRow } from './SignerRow.tsx'

/**
 * Passed to the rows as it is, so it takes the party's id alone. It names pactora_parties as
 * changed, the table these rows come from.
 */
const markViewed = (id: string) =>
  write({
    run: () => callDatabase('pactora_mark_viewed', { p_party_id: id }),
    changes: ['pactora_parties'],
  })

/** Who a contract is between, and who of them has signed. */
export function ContractParties({ contract }: { contract: Contract }) {
  const { mayChange } = usePactora()
  const { query } = parties.useList(contract.id)
  // Holds a party to edit, 'new' to add one, or undefined while the dialog is closed.
  const [edited, setEdited] = useState<ContractParty | 'new'>()
  // The id of the party whose signature is being recorded; the dialog opens with that party chosen
  // but gets all of them.
  const [signing, setSigning] = useState<string>()
  const canEdit = mayChange(contract)
  // When a contract is neither open nor out for signing, a party still 'pending' is shown as
  // 'elsewhere'. In an active contract, for example, nobody is being waited for here. This changes
  // only the copy given to the row, not the record.
  const isOpen = ['draft', 'negotiation', 'pending_approval', 'approved'].includes(contract.status)
  const isOut = contract.status === 'pending_signature'
  // Whom somebody signed with stands still. Of a contract that was brought in, the parties can be put right.
  const isKept = isOut || query.data?.some((party) => party.signing_status === 'signed')
  // Asks first, because removing a party also affects an approval already given.
  const remove = async ({ id, name }: ContractParty) => {
    const agreed = await confirm({
      title: `Remove ${name}?`,
      description: 'An approval of the contract as it stands lapses with this.',
      confirmLabel: 'Remove',
      destructive: true,
    })
    if (agreed) await parties.remove(id)
  }
  return (
    <Section
      title="Parties"
      actions={
        canEdit &&
        !isKept && (
          <Button variant="outline" size="sm" onClick={() => setEdited('new')}>
            <UserPlus aria-hidden /> Add Party
          </Button>
        )
      }
    >
      <QueryView
        query={query}
        failure="The parties could not be loaded."
        empty={
          <EmptyHint
            icon={UsersRound}
            title="No parties yet"
            hint="Whoever is entered here stands in the text, and is asked to sign."
          />
        }
      >
        {(rows) => (
          <ul className="divide-y rounded-lg border bg-card">
            {rows.map((party) => (
              <SignerRow
                key={party.id}
                signer={
                  isOpen || isOut || party.signing_status !== 'pending'
                    ? party
                    : { ...party, signing_status: 'elsewhere' }
                }
                {...(canEdit && isOpen && { onMarkSigned: setSigning, onMarkViewed: markViewed })}
                {...(canEdit &&
                  !isKept && {
                    // Edits the party itself, not the copy with the status 'elsewhere', so that
                    // status can't reach the dialog.
                    onEdit: () => setEdited(party),
                    onRemove: () => void remove(party),
                  })}
              />
            ))}
          </ul>
        )}
      </QueryView>
      {edited && (
        <PartyDialog
          contractId={contract.id}
          party={edited === 'new' ? undefined : edited}
          count={query.data?.length ?? 0}
          onClose={() => setEdited(undefined)}
        />
      )}
      {signing && (
        <PaperSignatureDialog
          contract={contract}
          parties={query.data ?? []}
          chosen={signing}
          onClose={() => setSigning(undefined)}
        />
      )}
    </Section>
  )
}
