-- The small lists of an app in one table, each entry under its kind: whatever needs no rules of its own in the database.
-- The page describes a list by its fields, which stand in `data` (src/core/registers/keptEntries.ts). What one person
-- decides for another gets a table of its own, since only columns are stamped here.
--
--     select app.hold_entries('capitra_entries');      -- in the app's migration
create or replace function app.hold_entries(p_table text) returns void
language plpgsql set search_path = '' as $$
declare v_table constant text := format('public.%I', p_table);
begin
  execute format('create table %s (
    id uuid primary key default gen_random_uuid(),
    workspace_id uuid not null references public.workspaces (id) on delete cascade,
    kind text not null check (kind ~ ''^[a-z][a-z0-9_]{0,63}$''),
    data jsonb not null default ''{}'' check (jsonb_typeof(data) = ''object'' and octet_length(data::text) <= 1000000),
    created_by uuid references auth.users (id) on delete set null,
    created_at timestamptz not null default now(),
    updated_at timestamptz not null default now()
  )', v_table);
  execute format('create index on %s (workspace_id, kind)', v_table);
  execute format('create index on %s (created_by) where created_by is not null', v_table);
  perform app.touches(v_table);
  perform app.protect_workspace(v_table);
  perform app.keep_list(v_table, 'workspace_id');
end $$;
