-- How the cells of a spreadsheet's tab light up by their values: one row for each rule.

create table public.gridmere_formats (
  id uuid primary key default gen_random_uuid(),
  database_id uuid not null references public.databases (id) on delete cascade,
  -- No link to the column: one that is deleted and brought back has its rules again.
  property_id uuid not null,
  type text not null check (type in ('colorScale', 'dataBar', 'iconSet', 'highlight')),
  priority integer not null default 0,
  enabled boolean not null default true,
  config jsonb not null default '{}' check (jsonb_typeof(config) = 'object'),
  created_by uuid default auth.uid() references auth.users (id) on delete set null,
  created_at timestamptz not null default now(),
  updated_at timestamptz not null default now()
);
create index on public.gridmere_formats (database_id, priority);
select app.touches('public.gridmere_formats');
select app.protect_on_page('public.gridmere_formats', 'database_id');
select app.announce('public.gridmere_formats');

-- The rules of a tab in their new order. Those that the caller doesn't know yet come last, and rules that
-- others have deleted meanwhile are passed over.
create function public.order_sheet_formats(p_database_id uuid, p_ids uuid[]) returns void
language plpgsql set search_path = '' as $$
begin
  perform app.require_table_editor(p_database_id);
  update public.gridmere_formats f set priority = n.place - 1
  from (
    select id, row_number() over (order by array_position(p_ids, id) nulls last, priority, id) place
    from public.gridmere_formats where database_id = p_database_id
  ) n
  where f.id = n.id and f.priority <> n.place - 1;
end $$;

create function public.delete_sheet_formats(p_database_id uuid, p_ids uuid[]) returns void
language plpgsql set search_path = '' as $$
begin
  perform app.require_table_editor(p_database_id);
  delete from public.gridmere_formats where database_id = p_database_id and id = any (p_ids);
  perform public.order_sheet_formats(p_database_id, '{}');
end $$;
select app.offer('public.order_sheet_formats(uuid, uuid[])', 'authenticated');
select app.offer('public.delete_sheet_formats(uuid, uuid[])', 'authenticated');
