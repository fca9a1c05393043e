import type { NewRow } from '#core/data/client.ts'
import { clamp } from '#lib/number.ts'
import type { FieldType } from '#lib/signing/fieldTypes.ts'
import { type Place, storedSheet } from '#lib/signing/places.ts'
import type { SigningField } from '../records/fields.ts'
import { catalogueEntry } from './fieldCatalogue.ts'

/** A field as the editor holds it. Its place is in stored units. */
export interface EditorField extends Place {
  id: string
  fieldType: string
  signerId: string | null
  /** From 1. */
  pageNumber: number
  required: boolean
  label: string
  placeholder: string
  defaultValue: string
  /** The signer may change it. */
  isOpen: boolean
  /** The choices of a drop-down. */
  options: string[]
  fontSize: number
  fontFamily: string | null
  value: string | null
}

export const toEditorField = (row: SigningField): EditorField => ({
  id: row.id,
  fieldType: row.field_type,
  signerId: row.signer_id,
  pageNumber: row.page_number,
  x: row.x,
  y: row.y,
  width: row.width,
  height: row.height,
  required: row.required,
  label: row.label ?? '',
  placeholder: row.placeholder ?? '',
  defaultValue: row.default_value ?? '',
  isOpen: row.is_open,
  options: row.options,
  fontSize: row.font_size,
  fontFamily: row.font_family,
  value: row.value,
})

/** What a document's field and a template's have in common, as both are stored. */
export const toFieldColumns = (field: EditorField) => ({
  field_type: field.fieldType,
  page_number: field.pageNumber,
  x: field.x,
  y: field.y,
  width: field.width,
  height: field.height,
  required: field.required,
  label: field.label,
  placeholder: field.placeholder || null,
  default_value: field.defaultValue || null,
  is_open: field.isOpen,
  options: field.options,
  font_size: field.fontSize,
  font_family: field.fontFamily,
})

export const toStoredField = (
  field: EditorField,
  documentId: string,
): NewRow<'inkseal_fields'> => ({
  ...toFieldColumns(field),
  id: field.id,
  document_id: documentId,
  signer_id: field.signerId,
  value: field.value,
})

export function newField(
  type: FieldType,
  pageNumber: number,
  x: number,
  y: number,
  signerId: string | null = null,
): EditorField {
  const entry = catalogueEntry(type)
  return {
    id: crypto.randomUUID(),
    fieldType: type,
    signerId,
    pageNumber,
    x,
    y,
    width: entry.defaultWidth,
    height: entry.defaultHeight,
    required: entry.requiredByDefault,
    label: entry.label,
    placeholder: entry.interaction.defaultPlaceholder,
    defaultValue: '',
    isOpen: false,
    options: [],
    fontSize: entry.style.fontSize,
    fontFamily: entry.style.fontFamily,
    value: null,
  }
}

/** A size within what its kind allows. */
export function fittingSize(type: string, width: number, height: number) {
  const entry = catalogueEntry(type)
  return {
    width: clamp(width, entry.minWidth, entry.maxWidth),
    height: clamp(height, entry.minHeight, entry.maxHeight),
  }
}

/** The nearest place at which a box lies on the sheet. */
export const onSheet = <P extends Place>(place: P): P => ({
  ...place,
  x: clamp(place.x, 0, Math.max(0, storedSheet.width - place.width)),
  y: clamp(place.y, 0, Math.max(0, storedSheet.height - place.height)),
})

/** Moves fields, each as far as the sheet's edge lets it. */
export function nudge(
  fields: readonly EditorField[],
  ids: ReadonlySet<string>,
  across: number,
  down: number,
): EditorField[] {
  return fields.map((field) => {
    if (!ids.has(field.id)) return field
    const moved = onSheet({ ...field, x: field.x + across, y: field.y + down })
    return moved.x === field.x && moved.y === field.y ? field : moved
  })
}

/** Copies under ids of their own, a little aside, so that they don't hide what they were made from. */
export const copiesOf = (fields: readonly EditorField[], aside = 20): EditorField[] =>
  fields.map((field) => ({
    ...field,
    id: crypto.randomUUID(),
    x: field.x + aside,
    y: field.y + aside,
    value: null,
  }))
