import { useMemo, useState } from 'react'
import { callDatabase } from '#core/data/functions.ts'
import { Field } from '#core/ui/Field.tsx'
import { FormDialog } from '#core/ui/FormDialog.tsx'
import { Input } from '#core/ui/Input.tsx'
import { Notice } from '#core/ui/Notice.tsx'
import { iconOfType } from '#core/ui/propertyIcons.ts'
import { Select } from '#core/ui/Select.tsx'
import type { Cells } from '#lib/databases/model.ts'
import { propertyTypes } from '#lib/databases/propertyTypes.ts'
import type { PropertyRecord } from '#lib/databases/sheetChange.ts'
import { readObject } from '#lib/read.ts'
import { plural } from '#lib/text.ts'
import { useSheet } from '../../workbook/useSheet.ts'
import { ColumnSettings } from './ColumnSettings.tsx'
import { convertColumn } from './convertColumn.ts'

const types = Object.entries(propertyTypes)
  .filter(([type]) => type !== 'title' && type !== 'attachment')
  .map(([value, { label }]) => {
    const Icon = iconOfType(value)
    return { value, label, icon: <Icon aria-hidden className="text-muted-foreground" /> }
  })

interface ColumnDialogProps {
  property: PropertyRecord
  onClose: () => void
}

/** A column's name, type and settings, stored together with what its cells become. */
export function ColumnDialog({ property, onClose }: ColumnDialogProps) {
  const { data, workspaceId } = useSheet()
  const [name, setName] = useState(property.name)
  const [type, setType] = useState(property.type)
  const [options, setOptions] = useState<Cells>(readObject(property.options))
  const { rows, linked } = data
  const conversion = useMemo(
    () => convertColumn(property, type, options, rows, linked),
    [property, type, options, rows, linked],
  )
  const typed = name.trim()
  const isTaken = data.properties.some(
    (each) => each.id !== property.id && each.name.trim().toLowerCase() === typed.toLowerCase(),
  )
  return (
    <FormDialog
      title="Edit column"
      submitLabel="Save"
      size="sm"
      canSubmit={typed !== ''}
      onSubmit={async () => {
        await data.onUpdateProperty(
          property.id,
          { name: typed, type, options: conversion.options },
          conversion.cells,
        )
        const wasBoth = readObject(property.options).isBidirectional === true
        if (
          type === 'relation' &&
          options.isBidirectional &&
          options.relatedDatabaseId &&
          !wasBoth
        ) {
          await callDatabase('add_back_relation', { p_property_id: property.id })
        }
      }}
      onClose={onClose}
    >
      <Field
        label="Name"
        help={
          isTaken ? 'Another column has this name. Formulas read the first of them.' : undefined
        }
      >
        <Input
          value={name}
          onValueChange={setName}
          onFocus={({ currentTarget }) => currentTarget.select()}
          autoComplete="off"
        />
      </Field>
      <Field label="Type">
        <Select value={type} onValueChange={setType} options={types} />
      </Field>
      <ColumnSettings
        type={type}
        options={options}
        updateOption={(key, value) => setOptions((held) => ({ ...held, [key]: value }))}
        properties={data.properties}
        linked={linked}
        workspaceId={workspaceId}
      />
      {conversion.unread > 0 && (
        <Notice tone="warning">
          {plural(conversion.unread, 'cell')} can’t be read as{' '}
          {propertyTypes[type as 'text']?.label}. What stands there is kept.
        </Notice>
      )}
    </FormDialog>
  )
}
