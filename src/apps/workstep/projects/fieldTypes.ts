/*
 * Gives each type of custom field its label, icon and colour, and reads the choices out of a
 * field's stored options.
 */
import { CalendarDays, Hash, Link2, type LucideIcon, SquareCheck, Tags, Type } from 'lucide-react'
import { readFilled, readList, readObject } from '#lib/read.ts'

interface FieldType {
  value: string
  label: string
  icon: LucideIcon
  color: string
}

export const fieldTypes: readonly FieldType[] = [
  { value: 'text', label: 'Text', icon: Type, color: 'text-blue-500' },
  { value: 'number', label: 'Number', icon: Hash, color: 'text-emerald-500' },
  { value: 'url', label: 'URL', icon: Link2, color: 'text-cyan-500' },
  { value: 'date', label: 'Date', icon: CalendarDays, color: 'text-amber-500' },
  { value: 'checkbox', label: 'Checkbox', icon: SquareCheck, color: 'text-violet-500' },
  { value: 'select', label: 'Select', icon: Tags, color: 'text-pink-500' },
]

/**
 * An unknown type is treated as the first entry, text, so that entry has to stay first.
 */
export const fieldTypeOf = (type: string): FieldType =>
  fieldTypes.find(({ value }) => value === type) ?? fieldTypes[0]!

/**
 * Takes options of unknown shape and keeps only the choices that `readFilled` accepts, in their
 * order.
 */
export const choicesOf = (options: unknown): string[] =>
  readList(readObject(options).choices).flatMap((choice) => readFilled(choice) ?? [])
