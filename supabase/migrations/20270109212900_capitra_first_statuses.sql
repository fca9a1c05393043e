-- Entries that were added without the status with which they should have begun.
update public.capitra_entries e set data = data || jsonb_build_object('status', first.status)
from (values
  ('board_meeting', 'scheduled'), ('board_resolution', 'pending'), ('task', 'open'), ('close_task', 'open'),
  ('legal_item', 'pending'), ('expense', 'pending')
) first (kind, status)
where e.kind = first.kind and coalesce(e.data ->> 'status', '') = '';
