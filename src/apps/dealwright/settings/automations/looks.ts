/*
 * Gives triggers, actions and kinds of steps their labels, icons and colours. Labels of triggers
 * and actions come from the lists in `rules.ts`, the looks from tables here, joined by value. Each
 * lookup has a fallback, so a stored value that is in neither still gets a look.
 */
import {
  Bell,
  CircleHelp,
  CirclePlus,
  Clock,
  Flag,
  GitBranch,
  type LucideIcon,
  Mail,
  MoveRight,
  NotebookPen,
  Tag,
  ThumbsDown,
  Trophy,
  Zap,
} from 'lucide-react'
import { ruleActions, ruleTriggers } from '#lib/deals/rules.ts'

interface Look {
  label: string
  icon: LucideIcon
  color: string
}

const triggerIcons: Record<string, LucideIcon> = {
  deal_created: CirclePlus,
  stage_changed: MoveRight,
  deal_won: Trophy,
  deal_lost: ThumbsDown,
}
/**
 * An unknown trigger shows its raw value and the general icon.
 */
export const triggerLook = (value: string) => ({
  label: ruleTriggers.find((each) => each.value === value)?.label ?? value,
  icon: triggerIcons[value] ?? Zap,
})

const actionIcons: Record<string, Omit<Look, 'label'>> = {
  send_notification: { icon: Bell, color: '#f59e0b' },
  change_label: { icon: Tag, color: '#ec4899' },
  change_priority: { icon: Flag, color: '#ef4444' },
  move_to_stage: { icon: MoveRight, color: '#8b5cf6' },
  log_activity: { icon: NotebookPen, color: '#10b981' },
  send_email: { icon: Mail, color: '#0ea5e9' },
}
/**
 * No value reads as an invitation to choose; an unknown one is shown raw, in grey.
 */
export const actionLook = (value = ''): Look => ({
  label: ruleActions.find((each) => each.value === value)?.label ?? (value || 'Choose an action'),
  ...(actionIcons[value] ?? { icon: CircleHelp, color: '#64748b' }),
})

export const stepKinds = [
  { value: 'action', label: 'Action', icon: Zap, color: '#14b8a6' },
  { value: 'wait', label: 'Wait', icon: Clock, color: '#f59e0b' },
  { value: 'condition', label: 'Condition', icon: GitBranch, color: '#8b5cf6' },
] as const
export type StepKind = (typeof stepKinds)[number]['value']
