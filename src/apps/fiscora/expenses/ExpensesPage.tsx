import { useQuery } from '@tanstack/react-query'
import { useState } from 'react'
import { useFrame } from '#core/frame/useFrame.ts'
import { useAuth } from '#core/session/AuthProvider.tsx'
import { QueryView } from '#core/ui/QueryView.tsx'
import type { FinanceExpense } from '#lib/expenses/expenses.ts'
import { useMay } from '../access/CapabilityGate.tsx'
import { financeToast } from '../kit/financeToast.ts'
import { ExpenseEditor } from './ExpenseEditor.tsx'
import { ExpenseList } from './ExpenseList.tsx'
import { ExpenseView } from './ExpenseView.tsx'
import { expenseOf } from './expenseRecords.ts'
import { faultOfReceipt } from './receiptFiles.ts'

/** The list, or the expense that the address names: to look at, or to write. */
export default function ExpensesPage() {
  const { detail, open } = useFrame()
  const { user } = useAuth()
  const canHandIn = useMay('expenses.edit')
  const canCorrect = useMay('purchases.edit')
  const canApprove = useMay('expenses.approve')
  /** Receipts that wait to become expenses, one after the other. */
  const [receipts, setReceipts] = useState<readonly File[]>([])
  const [id, isEdited] = detail.endsWith('/edit') ? [detail.slice(0, -5), true] : [detail, false]
  const query = useQuery(expenseOf(id && id !== 'new' ? id : undefined))
  const show = (place?: string) => open(place ? `expenses/${place}` : 'expenses')

  const take = (files: File[]) => {
    const faults = files.map(faultOfReceipt)
    for (const fault of faults) if (fault) financeToast.error(fault)
    const good = files.filter((_, index) => !faults[index])
    if (good.length === 0) return
    setReceipts(good)
    show('new')
  }
  const list = (
    <ExpenseList
      onOpen={(place) => {
        // Receipts that were left for the list don't begin another expense.
        setReceipts([])
        show(place)
      }}
      onReceipts={canHandIn ? take : undefined}
    />
  )

  if (!id || (id === 'new' && !canHandIn)) return list
  if (id === 'new') {
    const [receipt, ...others] = receipts
    return (
      <ExpenseEditor
        key={receipts.length}
        receipt={receipt}
        waiting={others.length}
        onClose={(saved) => {
          setReceipts(saved ? others : [])
          if (!saved || others.length === 0) show()
        }}
      />
    )
  }
  return (
    <QueryView query={query} failure="The expense could not be loaded.">
      {(expense) => {
        if (!expense) return list
        const isOwn = expense.submitted_by === user?.id
        const canEdit =
          ['pending', 'rejected'].includes(expense.status) && (isOwn || canCorrect || canApprove)
        return (
          <OpenExpense
            key={detail}
            expense={expense}
            isEdited={isEdited}
            canEdit={canEdit}
            onOpen={show}
          />
        )
      }}
    </QueryView>
  )
}

interface OpenExpenseProps {
  expense: FinanceExpense
  isEdited: boolean
  canEdit: boolean
  onOpen: (place?: string) => void
}

function OpenExpense({ expense, isEdited, canEdit, onOpen }: OpenExpenseProps) {
  // Whoever began to write stays at it when someone approves it meanwhile: saving says so, and the text isn't lost.
  const [isWriting] = useState(isEdited && canEdit)
  return isWriting ? (
    <ExpenseEditor stored={expense} onClose={() => onOpen(expense.id)} />
  ) : (
    <ExpenseView expense={expense} canEdit={canEdit} onOpen={onOpen} />
  )
}
