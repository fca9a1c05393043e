import { type ReactNode, useContext } from 'react'
import { type Capability, verbOf } from './capabilities.ts'
import { DisabledWithTooltip } from './DisabledWithTooltip.tsx'
import { hasCapability, useFinanceRole } from './financeRole.ts'
import { SectionAreaContext } from './sectionArea.ts'

/** Whether the user may do this in the active company, in the area of the section around. */
export function useMay(capability: Capability): boolean {
  const role = useFinanceRole()
  return hasCapability(role, capability, useContext(SectionAreaContext))
}

interface CapabilityGateProps {
  capability: Capability
  /** Whoever may not finds the control gone, or there and disabled with the reason. */
  mode?: 'hide' | 'disable'
  reason?: string
  /** Shown to whoever may not, in any mode. */
  fallback?: ReactNode
  children: ReactNode
}

/** Offers a control to those who may use it. */
export function CapabilityGate({
  capability,
  mode = 'hide',
  reason,
  fallback,
  children,
}: CapabilityGateProps) {
  const role = useFinanceRole()
  const area = useContext(SectionAreaContext)
  if (hasCapability(role, capability, area)) return children
  if (fallback !== undefined) return fallback
  if (mode === 'hide') return null
  const refusal = role.isLoading
    ? 'Checking your access…'
    : `You don't have permission to ${verbOf(capability)} this workspace.`
  return <DisabledWithTooltip tooltip={reason ?? refusal}>{children}</DisabledWithTooltip>
}
