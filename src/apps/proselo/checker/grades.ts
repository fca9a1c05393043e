import { Award, Crown, Gem, type LucideIcon } from 'lucide-react'

export interface Grade {
  label: string
  icon: LucideIcon
  /** The ring runs from one to the other, and glows in the first. */
  colors: [from: string, to: string]
}

const grades: [from: number, grade: Grade][] = [
  [95, { label: 'Flawless', icon: Crown, colors: ['#10b981', '#14b8a6'] }],
  [85, { label: 'Excellent', icon: Gem, colors: ['#22c55e', '#06b6d4'] }],
  [70, { label: 'Great', icon: Award, colors: ['#06b6d4', '#6366f1'] }],
  [55, { label: 'Good', icon: Award, colors: ['#f59e0b', '#f97316'] }],
  [40, { label: 'Fair', icon: Award, colors: ['#f97316', '#ef4444'] }],
]
const needsWork: Grade = { label: 'Needs Work', icon: Award, colors: ['#f43f5e', '#ec4899'] }

export const getScoreGrade = (score: number): Grade =>
  grades.find(([from]) => score >= from)?.[1] ?? needsWork
