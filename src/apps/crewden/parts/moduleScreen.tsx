import type { ComponentType } from 'react'
import type { Module } from '../records/module.ts'
import { ModulePage } from './ModulePage.tsx'
import { WriteLetter } from './WriteLetter.tsx'

/** The screen of one kind of record, made once for the place that lists it. */
export const moduleScreen =
  (module: Module): ComponentType =>
  () => (
    <ModulePage module={module} buttons={module.table === 'crewden_letters' && <WriteLetter />} />
  )
