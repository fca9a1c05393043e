/*
 * Turns stored field rows into the shape that the general field components use, and returns it
 * with the state of the query it came from.
 */
import { useMemo } from 'react'
import { type CustomField, readFieldType } from '#core/fields/customField.ts'
import { readFilled, readList, readObject } from '#lib/read.ts'
import { fieldRecords, type WorkstepCustomField } from '../records/lists.ts'

/**
 * Choices that `readFilled` gives nothing for are dropped, as `flatMap` flattens the empty array
 * away.
 */
const readField = ({ id, name, field_type, options, is_required }: WorkstepCustomField) => {
  const { choices, placeholder } = readObject(options)
  return {
    id,
    name,
    type: readFieldType(field_type),
    options: readList(choices).flatMap((choice) => readFilled(choice) ?? []),
    isRequired: is_required,
    placeholder: readFilled(placeholder),
  } satisfies CustomField
}

/** The fields that a project's tasks have beside the usual ones. */
export function useCustomFields(projectId: string) {
  const { query } = fieldRecords.useList(projectId)
  // Undefined until the rows are there. The memo keeps the same array between renders while the
  // query's data is unchanged.
  const data = useMemo(() => query.data?.map(readField), [query.data])
  return { ...query, data }
}
