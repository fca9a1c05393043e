/*
 * Keeps a person's workflows and animation setting on the device and gives them to components
 * along with a way to change them. Each user id has one record, made at first use and found again
 * in a map. What is stored is sifted on reading, and missing parts get defaults.
 */
import { useMemo } from 'react'
import { type DeviceRecord, deviceRecord, useDeviceRecord } from '#core/data/deviceRecord.ts'
import { useAuth } from '#core/session/AuthProvider.tsx'
import { toast } from '#core/ui/toast.tsx'
import { isObject, readBoolean, readList, readObject } from '#lib/read.ts'
import { sampleWorkflows } from './model/samples.ts'
import type { RunnelWorkflow } from './model/workflow.ts'

export interface Drawings {
  workflows: RunnelWorkflow[]
  animateConnections: boolean
}

const records = new Map<string, DeviceRecord<Drawings>>()

function recordOf(userId: string): DeviceRecord<Drawings> {
  const known = records.get(userId)
  if (known) return known
  const record = deviceRecord<Drawings>({
    key: `runnel-${userId}`,
    read: (stored) => {
      // A missing list brings the samples, but an empty one stays empty, since [] is truthy.
      // Entries without an array of nodes are dropped, and the cast takes their other fields as
      // stored.
      const { workflows, animateConnections } = readObject(stored)
      return {
        workflows: workflows
          ? (readList(workflows).filter(
              (each) => isObject(each) && Array.isArray(each.nodes),
            ) as unknown as RunnelWorkflow[])
          : sampleWorkflows,
        animateConnections: readBoolean(animateConnections, true),
      }
    },
    onSaveFailure: () =>
      toast.error('This device has no room for the drawing.', { id: 'runnel-room' }),
  })
  records.set(userId, record)
  return record
}

/** A person's workflows, kept on this device alone. */
export function useDrawings() {
  const { user } = useAuth()
  // Without a user, drawings go under "visitor".
  const record = recordOf(user?.id ?? 'visitor')
  const drawings = useDeviceRecord(record)
  return useMemo(
    () => ({
      ...drawings,
      /** The drawings as they are now, also between two renderings. */
      latest: record.get,
      // Merges into the record as it is at the call, so two changes in a row both last.
      change: (change: Partial<Drawings>) => record.set({ ...record.get(), ...change }),
    }),
    [drawings, record],
  )
}

/**
 * Begins inactive and empty, with one moment for both times, so created_at equals updated_at.
 */
export function newWorkflow(name = 'New workflow'): RunnelWorkflow {
  const now = new Date().toISOString()
  return {
    id: `wf-${crypto.randomUUID().slice(0, 8)}`,
    name,
    description: '',
    status: 'inactive',
    trigger_type: 'app_event',
    nodes: [],
    connections: [],
    run_count: 0,
    error_count: 0,
    created_at: now,
    updated_at: now,
  }
}
