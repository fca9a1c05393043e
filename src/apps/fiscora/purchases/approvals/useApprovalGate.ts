import { useQuery } from '@tanstack/react-query'
import { ShieldAlert } from 'lucide-react'
import type { Command } from '#core/ui/commands.ts'
import { toNumber } from '#lib/number.ts'
import { checkPostingApproval, pickApprovalRule } from '#lib/trade/approvals.ts'
import { useMay } from '../../access/CapabilityGate.tsx'
import { useCompanyContext } from '../../frame/FinanceAppState.tsx'
import { useConfirm } from '../../kit/useConfirm.ts'
import { type DocumentRow, moveDocument } from '../../trade/documents.ts'
import { approvalRules, askForApproval, requestOf } from './approvals.ts'

type Kind = 'bill' | 'purchase_order'

interface Final {
  kind: Kind
  /** Where the document is binding. */
  status: string
  /** "Post bill". */
  label: string
  available: boolean
}

/**
 * How a draft is finished. Where rules may ask for approval, it is put up first, and finished once everyone
 * agreed; the database holds back what tries to pass.
 */
export function useApprovalGate<K extends Kind>(
  { kind, status, label, available }: Final & { kind: K },
  draft: DocumentRow<K> | undefined,
) {
  const { companyId } = useCompanyContext()
  const isAdmin = useMay('admin')
  const confirm = useConfirm()
  const { rows } = approvalRules.useList(companyId)
  const { data: request } = useQuery(requestOf(draft?.id))
  const rules = rows.filter((rule) => rule.is_active && rule.document_type === kind)
  const needsApproval = ({ total, exchange_rate }: DocumentRow<Kind>) =>
    pickApprovalRule(rules, kind, total / (toNumber(exchange_rate) || 1)) !== null
  const check =
    draft &&
    checkPostingApproval({
      requirement: { needsApproval: needsApproval(draft) },
      request,
      isAdmin,
    })
  const isHeld = check !== undefined && (!check.canPost || check.overriding)

  const after = async (saved: DocumentRow<K>): Promise<DocumentRow<K>> => {
    // The draft is saved by now: what the next step refuses is told, and the draft stays open.
    try {
      const isSame = draft?.total === saved.total && draft.contact_id === saved.contact_id
      const isAgreed = isSame && request?.status === 'approved'
      if (!needsApproval(saved) || isAgreed) return await moveDocument(kind, saved.id, status)
      await askForApproval(kind, saved.id)
    } catch (cause) {
      console.error(cause)
    }
    return saved
  }

  const override: Command = {
    id: `${kind}.override`,
    label: `${label} without approval`,
    icon: ShieldAlert,
    run: async () => {
      const agreed = await confirm({
        title: `${label} without approval?`,
        description: `${check?.message} The audit log keeps this.`,
        confirmLabel: label,
      })
      if (agreed) await moveDocument(kind, draft!.id, status)
    },
  }
  return {
    finish:
      rules.length === 0
        ? { label, status, available }
        : {
            label: isHeld || !draft ? (draft ? 'Submit for approval' : 'Submit') : label,
            after,
            available: request?.status !== 'pending' && (isHeld || !draft || available),
          },
    /** For administrators, who may pass. */
    override: check?.overriding && available ? [{ ...override, needsSaved: true }] : [],
  }
}
