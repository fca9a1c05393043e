-- Spreadsheets stay where they belong, and no row keeps the others from being read.

-- ---------------------------------------------------------------- workspaces

-- Whoever edits in two workspaces could otherwise carry a table from one to the other, and go on reading and
-- deleting it there after they were removed from the first.
create function app.keep_workbook() returns trigger language plpgsql set search_path = '' as $$
begin
  raise exception 'A workbook stays in its workspace.' using errcode = '42501';
end $$;
create trigger keep_workspace before update on public.sheets for each row
  when (new.workspace_id <> old.workspace_id) execute function app.keep_workbook();

create function app.keep_table() returns trigger
language plpgsql security definer set search_path = '' as $$
begin
  if (select workspace_id from public.pages where id = new.page_id)
    <> (select workspace_id from public.pages where id = old.page_id) then
    raise exception 'A table stays in its workspace.' using errcode = '42501';
  end if;
  return new;
end $$;
create trigger keep_workspace before update on public.databases for each row
  when (new.page_id <> old.page_id) execute function app.keep_table();

create function app.keep_tab() returns trigger
language plpgsql security definer set search_path = '' as $$
begin
  if (select workspace_id from public.sheets where id = new.sheet_id) <> (
    select p.workspace_id from public.databases d join public.pages p on p.id = d.page_id where d.id = new.database_id) then
    raise exception 'A workbook shows tables of its own workspace only.' using errcode = '42501';
  end if;
  return new;
end $$;
create trigger keep_workspace before insert or update of sheet_id, database_id on public.sheet_databases
  for each row execute function app.keep_tab();

-- ---------------------------------------------------------------- rows

-- Next to a row at no real place, all later ones would lose theirs.
update public.database_rows set position = 0 where not position between -1e15 and 1e15;
alter table public.database_rows add constraint real_position check (position between -1e15 and 1e15);

create function app.refuse_long_row() returns trigger language plpgsql set search_path = '' as $$
begin
  raise exception 'A row can hold about a million characters, and this one is longer.' using errcode = '23514';
end $$;
create trigger refuse_long_added before insert on public.database_rows for each row
  when (pg_column_size(new.data) > 1000000) execute function app.refuse_long_row();
create trigger refuse_long_changed before update of data on public.database_rows for each row
  when (pg_column_size(new.data) > 1000000) execute function app.refuse_long_row();

-- Many rows in one answer, in their order: those after a row, or the ones named. Long rows come in shorter
-- answers, since one answer can't hold them all: its last row then ends with true, and the others follow it.
create or replace function public.read_table_rows(
  p_database_id uuid, p_after_position double precision default null, p_after_id uuid default null,
  p_count integer default 10000, p_ids uuid[] default null
) returns jsonb language sql stable set search_path = '' as $$
  select coalesce(jsonb_agg(jsonb_build_array(id, position, data, created_by, created_at, updated_at)
    || case when total >= 16000000 and has_next then 'true' else '[]'::jsonb end order by position, id), '[]')
  from (
    select r.*, sum(size) over places as total, lead(id) over places is not null as has_next
    from (
      -- Short rows are stored as they are, and needn't be counted.
      select *, case when pg_column_size(data) < 2000 then 0 else octet_length(data::text) end as size
      from public.database_rows
      where database_id = p_database_id
        and (p_ids is null or id = any (p_ids))
        and (p_after_id is null or (position, id) > (p_after_position, p_after_id))
      order by position, id limit least(p_count, 20000)
    ) r window places as (order by position, id)
  ) r
  where total - size < 16000000
$$;
