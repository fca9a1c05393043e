/*
 * Maps each delivery target to how it is shown; the keys are what gets stored on a document, and
 * the order here is the order of the cards in the delivery dialog.
 */
import { Archive, Link2, type LucideIcon, Mail, Mailbox, Users } from 'lucide-react'

interface DeliveryTarget {
  label: string
  description: string
  icon: LucideIcon
}

/** The ways on which documents leave the house. */
export const deliveryTargets: Record<string, DeliveryTarget> = {
  email: { label: 'Email', description: 'Sent to an address', icon: Mail },
  post: { label: 'Post', description: 'Printed and mailed', icon: Mailbox },
  portal: { label: 'Client portal', description: 'Shared in the portal', icon: Link2 },
  hand: { label: 'In person', description: 'Handed over', icon: Users },
  archive: { label: 'Archive', description: 'Filed elsewhere', icon: Archive },
}
