/*
 * Gathers what the form for one kind of record offers and hands it to `asRegister`, which makes
 * the register. People come from `useCrew`, departments and courses from their own queries. The
 * result is memoised, so it is built again only when the module, the person or one of those lists
 * changes.
 */
import { useQuery } from '@tanstack/react-query'
import { useMemo } from 'react'
import type { FieldChoice, Register } from '#core/registers/register.ts'
import { asRegister, type ModuleEntry } from '../records/asRegister.ts'
import { coursesOf } from '../records/courses.ts'
import type { Module } from '../records/module.ts'
import { departments } from '../records/people.ts'
import { useCrew } from '../records/useCrew.ts'

/**
 * Takes the place of departments and courses that have not arrived.
 */
const none: readonly FieldChoice[] = []

/** A kind of record as this person sees it, with the people, departments and courses that its form offers. */
export function useModuleRegister(module: Module): Register<ModuleEntry> {
  const { workspaceId, named: people, byId, me, paidIn } = useCrew()
  const departmentList = useQuery(departments.list(workspaceId)).data
  const needsCourses = module.fields.some(({ from }) => from === 'courses')
  // Hooks may not be called conditionally, so the query is always set up, but it gets a workspace
  // only if a field needs courses.
  const courses = useQuery(coursesOf(needsCourses ? workspaceId : undefined)).data
  return useMemo(
    () =>
      asRegister(module, me, {
        people,
        departments: departmentList?.map(({ id, name }) => ({ value: id, label: name })) ?? none,
        courses: courses ?? none,
        paidIn: (id) => paidIn(byId.get(id)),
      }),
    [module, me, people, byId, departmentList, courses, paidIn],
  )
}
