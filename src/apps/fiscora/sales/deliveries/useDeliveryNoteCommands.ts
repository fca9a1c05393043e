import { Ban, CheckCheck, FileText, PackageCheck, PackageOpen, Truck, Undo2 } from 'lucide-react'
import { useFrame } from '#core/frame/useFrame.ts'
import type { Command } from '#core/ui/commands.ts'
import type { Icon } from '#core/ui/icon.ts'
import { localToday } from '#lib/day.ts'
import { useMay } from '../../access/CapabilityGate.tsx'
import { useFinanceFormats } from '../../frame/formats.ts'
import { financeToast } from '../../kit/financeToast.ts'
import { useConfirm } from '../../kit/useConfirm.ts'
import { useConfirmOn, useTakeBack } from '../../kit/useConfirmOn.tsx'
import { makeNextDocument } from '../../trade/documents.ts'
import {
  countedSince,
  type DeliveryNote,
  moveDeliveryNote,
  shipDeliveryNote,
} from './deliveryNotes.ts'

/** What is asked before each step. */
export function deliveryNoteConfirmText(kind: string, number: string) {
  const texts: Record<string, { title: string; description: string; confirmLabel: string }> = {
    packed: {
      title: 'Pack Delivery Note?',
      description: `This marks delivery note ${number} as packed and ready to ship.`,
      confirmLabel: 'Pack delivery note',
    },
    ship: {
      title: 'Ship Delivery Note?',
      description: `This ships delivery note ${number} and may post fulfillment and stock movements.`,
      confirmLabel: 'Ship delivery note',
    },
    delivered: {
      title: 'Mark Delivery Note Delivered?',
      description: `This marks delivery note ${number} as delivered using today's date.`,
      confirmLabel: 'Mark delivered',
    },
    cancelled: {
      title: 'Cancel Delivery Note?',
      description: `This cancels delivery note ${number}. Cancelled delivery notes cannot be invoiced.`,
      confirmLabel: 'Cancel delivery note',
    },
    unpack: {
      title: 'Unpack Delivery Note?',
      description: `Delivery note ${number} is a draft again, so that its quantities and its warehouse can be changed.`,
      confirmLabel: 'Unpack delivery note',
    },
    invoice: {
      title: 'Create Invoice From Delivery Note?',
      description: `This creates a draft invoice from delivery note ${number} and links it back to the delivery note.`,
      confirmLabel: 'Create invoice',
    },
  }
  return (
    texts[kind] ?? {
      title: 'Confirm Delivery Note Action?',
      description: `This updates delivery note ${number}.`,
      confirmLabel: 'Confirm',
    }
  )
}

/** The steps that a note can take where it stands, the likeliest last. */
export function useDeliveryNoteCommands() {
  const { day: writeDay, money } = useFinanceFormats()
  const { open } = useFrame()
  const confirm = useConfirm()
  const confirmOn = useConfirmOn()
  const askToTakeBack = useTakeBack()
  const canEdit = useMay('sales.edit')
  const canPost = useMay('sales.post')
  /** Before the note goes on, what was typed can be kept. */
  return (note: DeliveryNote, before?: () => Promise<unknown>): Command[] => {
    const { id, note_number: number, status, invoice_id } = note
    const step = (kind: string, label: string, icon: Icon, run: () => unknown): Command => ({
      id: `delivery.${kind}.${id}`,
      label,
      icon,
      run: async () => {
        if (!(await confirm(deliveryNoteConfirmText(kind, number)))) return
        await before?.()
        await run()
      },
    })
    const all: (Command | false)[] = [
      canEdit &&
        ['draft', 'packed'].includes(status) &&
        step('cancelled', 'Cancel', Ban, () =>
          moveDeliveryNote(id, 'cancelled', `Cancelled ${number}`),
        ),
      canEdit &&
        status === 'draft' &&
        step('packed', 'Pack', PackageCheck, () =>
          moveDeliveryNote(id, 'packed', `Packed ${number}`),
        ),
      canEdit &&
        status === 'packed' &&
        step('unpack', 'Unpack', PackageOpen, () =>
          moveDeliveryNote(id, 'draft', `Unpacked ${number}`),
        ),
      canPost &&
        status === 'packed' && {
          id: `delivery.ship.${id}`,
          label: 'Ship',
          icon: Truck,
          run: async () => {
            const day = await confirmOn({
              ...deliveryNoteConfirmText('ship', number),
              label: 'Left on',
              day: note.ship_date ?? localToday(),
              warn: countedSince('delivery_note', id, writeDay),
              destructive: false,
            })
            if (!day) return
            await before?.()
            await shipDeliveryNote(note, day, money)
          },
        },
      canPost &&
        ['shipped', 'delivered'].includes(status) && {
          id: `delivery.take-back.${id}`,
          label: 'Take back',
          icon: Undo2,
          run: async () => {
            const agreed = await askToTakeBack(
              {
                title: `Take back ${number}?`,
                description: 'The goods are in stock again at what they left for.',
                confirmLabel: 'Take back',
              },
              note.journal_entry_id,
            )
            if (agreed) await moveDeliveryNote(id, 'cancelled', `${number} taken back`, agreed)
          },
        },
      canEdit &&
        status === 'shipped' &&
        step('delivered', 'Mark delivered', CheckCheck, () =>
          moveDeliveryNote(id, 'delivered', `Delivered ${number}`),
        ),
      canEdit &&
        ['shipped', 'delivered'].includes(status) &&
        !invoice_id &&
        step('invoice', 'Create invoice', FileText, async () => {
          const invoice = await makeNextDocument('delivery_note', id, 'invoice')
          financeToast.success(`Invoice ${invoice.invoice_number} created from delivery note`)
          open(`invoices/${invoice.id}`)
        }),
    ]
    return all.filter((command) => command !== false)
  }
}
