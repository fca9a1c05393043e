-- Spreadsheets: workbooks whose tabs are tables of records, with what belongs to them.

-- ---------------------------------------------------------------- rows between rows

-- A row that comes between two others takes a place between theirs, and nobody else gives way.
drop trigger touch on public.database_rows;
alter table public.database_rows alter column position type double precision;
create trigger touch before update on public.database_rows for each row
  when (old.position = new.position) execute function app.touch();

-- ---------------------------------------------------------------- workbooks and tabs

create table public.sheets (
  id uuid primary key default gen_random_uuid(),
  workspace_id uuid not null references public.workspaces (id) on delete cascade,
  name text not null default 'Untitled workbook' check (trim(name) <> ''),
  icon text,
  sidebar_section text,
  created_by uuid default auth.uid() references auth.users (id) on delete set null,
  created_at timestamptz not null default now(),
  updated_at timestamptz not null default now()
);
create index on public.sheets (workspace_id, created_at);
select app.touches('public.sheets');
select app.protect_workspace('public.sheets');

create table public.sheet_databases (
  id uuid primary key default gen_random_uuid(),
  sheet_id uuid not null references public.sheets (id) on delete cascade,
  database_id uuid not null unique references public.databases (id) on delete cascade,
  position integer not null default 0,
  tab_name text not null default '',
  created_at timestamptz not null default now()
);
create index on public.sheet_databases (sheet_id, position);
select app.protect_on_page('public.sheet_databases', 'database_id');
create policy own_workbook on public.sheet_databases as restrictive to authenticated using (true)
  with check (sheet_id in (select id from public.sheets where workspace_id = any ((select app.my_workspaces('editor'))::uuid[])));

-- A tab is its table: the one goes with the other, and with the workbook.
create function app.remove_tab_table() returns trigger
language plpgsql security definer set search_path = '' as $$
begin
  delete from public.databases where id = old.database_id;
  return null;
end $$;
create trigger remove_table after delete on public.sheet_databases
  for each row execute function app.remove_tab_table();

-- Makes the page on which a workspace's spreadsheets hang. True for the one call that made it, so that two
-- people who come first don't both fill the workspace.
create function public.open_sheets(p_workspace_id uuid) returns boolean
language plpgsql set search_path = '' as $$
begin
  if exists (select from public.pages where workspace_id = p_workspace_id and title = '__gridmere_databases__')
    or not p_workspace_id = any (app.my_workspaces('editor')) then
    return false;
  end if;
  insert into public.pages (workspace_id, title, position) values (p_workspace_id, '__gridmere_databases__', -1)
  on conflict do nothing;
  return found;
end $$;
select app.offer('public.open_sheets(uuid)', 'authenticated');

-- Adds a tab with its columns, rows and saved views, whole or not at all. Columns and rows bring their ids,
-- so that cells and views can name them.
create function public.add_sheet_tab(
  p_sheet_id uuid, p_name text, p_position integer default null,
  p_properties jsonb default '[]', p_rows jsonb default '[]', p_views jsonb default '[]'
) returns public.sheet_databases language plpgsql set search_path = '' as $$
declare
  v_database_id uuid;
  v_tab public.sheet_databases;
begin
  insert into public.databases (page_id, name)
  select p.id, p_name from public.pages p join public.sheets s on s.workspace_id = p.workspace_id
  where s.id = p_sheet_id and p.title = '__gridmere_databases__' returning id into v_database_id;
  if v_database_id is null then
    raise exception 'You can''t add to this workbook, or it no longer exists.' using errcode = '42501';
  end if;
  insert into public.sheet_databases (sheet_id, database_id, tab_name, position)
  values (p_sheet_id, v_database_id, p_name, coalesce(p_position,
    (select coalesce(max(position), -1) + 1 from public.sheet_databases where sheet_id = p_sheet_id)))
  returning * into v_tab;
  perform public.change_table(v_database_id, jsonb_build_object('columns', p_properties, 'added', p_rows));
  insert into public.gridmere_views (database_id, name, config)
  select v_database_id, v ->> 'name', coalesce(v -> 'config', '{}') from jsonb_array_elements(p_views) v;
  return v_tab;
end $$;

-- ---------------------------------------------------------------- one change of a table

create function app.require_table_editor(p_database_id uuid) returns void
language plpgsql security definer set search_path = '' as $$
begin
  if auth.role() = 'service_role' then return; end if;
  if not exists (
    select from public.databases d join public.pages p on p.id = d.page_id
    where d.id = p_database_id and p.workspace_id = any (app.my_workspaces('editor'))
      and (p.private_to is null or p.private_to = auth.uid())
  ) then
    raise exception 'You can''t change this table, or it no longer exists.' using errcode = '42501';
  end if;
end $$;

-- Rows as they travel: [{columns: [column], rows: [[id, position, cell, cell, …]]}]. Each column is named once
-- for all of them, or 50,000 rows would hardly fit into one request.
create function app.unpack_rows(p_packs jsonb, p_with_empty boolean)
returns table (id uuid, place double precision, data jsonb, n bigint) language sql immutable set search_path = '' as $$
  select (r.value ->> 0)::uuid, (r.value ->> 1)::double precision, coalesce(d.data, '{}'), r.n
  from jsonb_array_elements(p_packs) p
  cross join lateral jsonb_array_elements(p.value -> 'rows') with ordinality r (value, n)
  cross join lateral (
    select jsonb_object_agg(c.name, r.value -> (c.n + 1)::integer) as data
    from jsonb_array_elements_text(p.value -> 'columns') with ordinality c (name, n)
    where p_with_empty or r.value -> (c.n + 1)::integer <> 'null'
  ) d
$$;

create function app.count_packed(p_packs jsonb) returns bigint language sql immutable set search_path = '' as $$
  select coalesce(sum(jsonb_array_length(p.value -> 'rows')), 0) from jsonb_array_elements(p_packs) p
$$;

-- Stores one change of a table whole or not at all, whether it is a single cell, a paste, or an import of
-- 50,000 rows. Everything in it is optional:
--   columns     [{id, name, type, options, position, is_title}]  new ones
--   properties  {column: {name, type, position, options}}        new values; an option that is null goes
--   dropped     [column]   their cells stay, so that the column can be brought back
--   removed     [row]
--   added       packed rows
--   changed     packed rows: their other cells stay as they are, and without a position their place
-- p_writer names the window that writes: it needn't be told of its own change.
create function public.change_table(p_database_id uuid, p_change jsonb, p_writer text default '') returns void
language plpgsql security definer set search_path = '' as $$
declare v_count bigint;
begin
  perform app.require_table_editor(p_database_id);
  perform set_config('app.writer', coalesce(p_writer, ''), true);

  if p_change ? 'columns' then
    insert into public.database_properties (id, database_id, name, type, options, position, is_title)
    select coalesce(c.id, gen_random_uuid()), p_database_id, c.name, coalesce(c.type, 'text'), coalesce(c.options, '{}'),
      coalesce(c.position, 0), coalesce(c.is_title, false)
    from jsonb_to_recordset(p_change -> 'columns') c
      (id uuid, name text, type text, options jsonb, position integer, is_title boolean)
    on conflict (id) do nothing;
  end if;
  if p_change ? 'properties' then
    update public.database_properties p set
      name = coalesce(c.value ->> 'name', p.name),
      type = coalesce(c.value ->> 'type', p.type),
      position = coalesce((c.value ->> 'position')::integer, p.position),
      options = (p.options || coalesce(c.value -> 'options', '{}'))
        - array(select key from jsonb_each(coalesce(c.value -> 'options', '{}')) where value = 'null')
    from jsonb_each(p_change -> 'properties') c where p.id = c.key::uuid and p.database_id = p_database_id;
    get diagnostics v_count = row_count;
    if v_count < (select count(*) from jsonb_object_keys(p_change -> 'properties')) then
      raise exception 'A column was deleted meanwhile.' using errcode = '23503';
    end if;
  end if;
  if p_change ? 'dropped' then
    delete from public.database_properties where database_id = p_database_id
      and id = any (array(select jsonb_array_elements_text(p_change -> 'dropped'))::uuid[]);
  end if;

  if p_change ? 'removed' then
    delete from public.database_rows where database_id = p_database_id
      and id = any (array(select jsonb_array_elements_text(p_change -> 'removed'))::uuid[]);
  end if;
  if p_change ? 'added' then
    -- Sent again after a lost answer, they may be there already.
    insert into public.database_rows (id, database_id, data, position, created_by)
    select r.id, p_database_id, r.data, coalesce(r.place, r.n), auth.uid() from app.unpack_rows(p_change -> 'added', false) r
    on conflict (id) do nothing;
    get diagnostics v_count = row_count;
    if v_count < app.count_packed(p_change -> 'added') and exists (
      select from public.database_rows r join app.unpack_rows(p_change -> 'added', false) a using (id)
      where r.database_id <> p_database_id) then
      raise exception 'These rows belong to another table.' using errcode = '23505';
    end if;
  end if;
  if p_change ? 'changed' then
    update public.database_rows r set data = r.data || c.data, position = coalesce(c.place, r.position)
    from app.unpack_rows(p_change -> 'changed', true) c where r.id = c.id and r.database_id = p_database_id;
    get diagnostics v_count = row_count;
    if v_count < app.count_packed(p_change -> 'changed') then
      raise exception 'A row was deleted meanwhile, so nothing was changed.' using errcode = '23503';
    end if;
  end if;
  perform set_config('app.writer', '', true);
end $$;
select app.offer('public.change_table(uuid, jsonb, text)', 'authenticated');
select app.offer('public.add_sheet_tab(uuid, text, integer, jsonb, jsonb, jsonb)', 'authenticated');

-- Many rows in one answer, in their order: those after a row, or the ones named.
create function public.read_table_rows(
  p_database_id uuid, p_after_position double precision default null, p_after_id uuid default null,
  p_count integer default 10000, p_ids uuid[] default null
) returns jsonb language sql stable set search_path = '' as $$
  select coalesce(jsonb_agg(jsonb_build_array(id, position, data, created_by, created_at, updated_at) order by position, id), '[]')
  from (
    select * from public.database_rows
    where database_id = p_database_id
      and (p_ids is null or id = any (p_ids))
      and (p_after_id is null or (position, id) > (p_after_position, p_after_id))
    order by position, id limit least(p_count, 20000)
  ) r
$$;
select app.offer('public.read_table_rows(uuid, double precision, uuid, integer, uuid[])', 'authenticated');
drop index public.database_rows_database_id_position_idx;
create index on public.database_rows (database_id, position, id);

-- ---------------------------------------------------------------- telling open windows

-- One message for each change of a tab's rows, however many they are, whoever made it.
create table public.sheet_changes (
  id uuid primary key default gen_random_uuid(),
  database_id uuid not null references public.databases (id) on delete cascade,
  -- Null where there are so many that reading the tab again is quicker.
  row_ids uuid[],
  writer text not null default '',
  created_at timestamptz not null default now()
);
create index on public.sheet_changes (database_id, created_at);
select app.protect_on_page('public.sheet_changes', 'database_id');
select app.only_read('public.sheet_changes');

create function app.tell_sheet_change() returns trigger
language plpgsql security definer set search_path = '' as $$
begin
  with told as (
    insert into public.sheet_changes (database_id, row_ids, writer)
    select r.database_id, case when count(*) <= 1000 then array_agg(r.id) end, coalesce(current_setting('app.writer', true), '')
    from changed_rows r where r.database_id in (select database_id from public.sheet_databases)
    group by r.database_id returning database_id
  )
  delete from public.sheet_changes c using told t
  where c.database_id = t.database_id and c.created_at < now() - interval '1 hour';
  return null;
end $$;
create trigger tell_sheet_added after insert on public.database_rows referencing new table as changed_rows
  for each statement execute function app.tell_sheet_change();
create trigger tell_sheet_changed after update on public.database_rows referencing new table as changed_rows
  for each statement execute function app.tell_sheet_change();
create trigger tell_sheet_removed after delete on public.database_rows referencing old table as changed_rows
  for each statement execute function app.tell_sheet_change();

-- ---------------------------------------------------------------- what belongs to a tab

create table public.gridmere_views (
  id uuid primary key default gen_random_uuid(),
  database_id uuid not null references public.databases (id) on delete cascade,
  name text not null,
  config jsonb default '{}',
  is_default boolean not null default false,
  created_by uuid default auth.uid() references auth.users (id) on delete set null,
  created_at timestamptz not null default now()
);
create index on public.gridmere_views (database_id, created_at);
create unique index one_default_view on public.gridmere_views (database_id) where is_default;
select app.protect_on_page('public.gridmere_views', 'database_id');

create function app.keep_one_default_view() returns trigger language plpgsql set search_path = '' as $$
begin
  update public.gridmere_views set is_default = false
  where database_id = new.database_id and is_default and id <> new.id;
  return new;
end $$;
create trigger keep_one_default before insert or update of is_default on public.gridmere_views for each row
  when (new.is_default) execute function app.keep_one_default_view();

create table public.gridmere_cell_comments (
  id uuid primary key default gen_random_uuid(),
  database_id uuid not null references public.databases (id) on delete cascade,
  -- No link to the row: one that is deleted and brought back has its comments again.
  row_id uuid not null,
  property_id uuid not null,
  cell_key text not null generated always as (row_id::text || ':' || property_id::text) stored,
  parent_id uuid,
  content text not null check (trim(content) <> ''),
  created_by uuid default auth.uid() references auth.users (id) on delete set null,
  resolved_by uuid references auth.users (id) on delete set null,
  resolved_at timestamptz,
  created_at timestamptz not null default now(),
  unique (id, database_id),
  foreign key (parent_id, database_id) references public.gridmere_cell_comments (id, database_id) on delete cascade
);
create index on public.gridmere_cell_comments (database_id) where resolved_at is null;
create index on public.gridmere_cell_comments (cell_key, created_at);
create index on public.gridmere_cell_comments (parent_id);
select app.protect_on_page('public.gridmere_cell_comments', 'database_id');
-- Everyone can close a thread; its words are their writer's.
create policy own_words on public.gridmere_cell_comments as restrictive for delete to authenticated
  using (created_by = (select auth.uid()));
revoke update on public.gridmere_cell_comments from authenticated;
grant update (resolved_by, resolved_at) on public.gridmere_cell_comments to authenticated;

create table public.gridmere_charts (
  id uuid primary key default gen_random_uuid(),
  database_id uuid not null references public.databases (id) on delete cascade,
  name text not null,
  config jsonb not null default '{}',
  created_by uuid default auth.uid() references auth.users (id) on delete set null,
  created_at timestamptz not null default now(),
  updated_at timestamptz not null default now()
);
create index on public.gridmere_charts (database_id, created_at);
select app.touches('public.gridmere_charts');
select app.protect_on_page('public.gridmere_charts', 'database_id');

create table public.gridmere_dashboards (
  id uuid primary key default gen_random_uuid(),
  sheet_id uuid not null references public.sheets (id) on delete cascade,
  name text not null check (trim(name) <> ''),
  layout jsonb not null default '{"widgets": []}' check (jsonb_typeof(layout) = 'object'),
  created_by uuid default auth.uid() references auth.users (id) on delete set null,
  created_at timestamptz not null default now(),
  updated_at timestamptz not null default now()
);
create index on public.gridmere_dashboards (sheet_id, created_at);
select app.touches('public.gridmere_dashboards');
select app.lock_table('public.gridmere_dashboards');
create policy read on public.gridmere_dashboards for select to authenticated
  using (sheet_id in (select id from public.sheets));
create policy write on public.gridmere_dashboards to authenticated
  using (sheet_id in (select id from public.sheets where workspace_id = any ((select app.my_workspaces('editor'))::uuid[])));

-- ---------------------------------------------------------------- other systems

create table public.gridmere_api_keys (
  id uuid primary key default gen_random_uuid(),
  workspace_id uuid not null references public.workspaces (id) on delete cascade,
  name text not null check (trim(name) <> ''),
  -- The key's SHA-256 in hexadecimal; the key itself is kept nowhere.
  key_hash text not null unique check (key_hash ~ '^[0-9a-f]{64}$'),
  key_prefix text not null,
  permissions jsonb not null default '["read"]',
  scopes text[] not null default '{}',
  calls_per_minute integer not null default 60 check (calls_per_minute between 1 and 6000),
  expires_at timestamptz,
  last_used_at timestamptz,
  minute timestamptz,
  calls integer not null default 0,
  created_by uuid default auth.uid() references auth.users (id) on delete set null,
  created_at timestamptz not null default now()
);
create index on public.gridmere_api_keys (workspace_id, created_at desc);
select app.protect_workspace('public.gridmere_api_keys', 'admin', 'admin');
select app.hide_columns('public.gridmere_api_keys', 'key_hash');
revoke insert, update on public.gridmere_api_keys from authenticated;
grant insert (workspace_id, name, key_hash, key_prefix, permissions, scopes, calls_per_minute, expires_at, created_by)
  on public.gridmere_api_keys to authenticated;
grant update (name, permissions, scopes, calls_per_minute, expires_at) on public.gridmere_api_keys to authenticated;

-- Counts a call with a key, as public.use_api_key does for the other apps, and answers in the same way.
create function public.use_gridmere_key(p_digest text) returns jsonb
language plpgsql security definer set search_path = '' as $$
declare v_key public.gridmere_api_keys;
begin
  update public.gridmere_api_keys set
    last_used_at = now(), minute = date_trunc('minute', now()),
    calls = case when minute = date_trunc('minute', now()) then calls + 1 else 1 end
  where key_hash = p_digest and coalesce(expires_at > now(), true) returning * into v_key;
  if v_key.id is null then return null; end if;
  return jsonb_build_object('id', v_key.id, 'workspace_id', v_key.workspace_id, 'scopes', v_key.scopes,
    'permissions', v_key.permissions, 'is_over', v_key.calls > v_key.calls_per_minute);
end $$;
select app.offer('public.use_gridmere_key(text)', 'service_role');

create table public.gridmere_webhooks (
  id uuid primary key default gen_random_uuid(),
  database_id uuid not null references public.databases (id) on delete cascade,
  workspace_id uuid not null references public.workspaces (id) on delete cascade,
  name text not null,
  url text not null check (url ~ '^https?://\S+$'),
  events text[] not null default '{}',
  secret text not null default replace(gen_random_uuid()::text || gen_random_uuid()::text, '-', '')
    check (length(secret) between 1 and 200),
  headers jsonb not null default '{}' check (jsonb_typeof(headers) = 'object'),
  enabled boolean not null default true,
  created_by uuid default auth.uid() references auth.users (id) on delete set null,
  created_at timestamptz not null default now()
);
create index on public.gridmere_webhooks (database_id, created_at desc);
create index on public.gridmere_webhooks (workspace_id);
-- They send a tab's rows out of the house, so they are made by those who manage the workspace.
select app.protect_workspace('public.gridmere_webhooks', 'admin', 'admin');
create policy own_table on public.gridmere_webhooks as restrictive to authenticated using (true)
  with check (database_id in (
    select d.id from public.databases d join public.pages p on p.id = d.page_id
    where p.workspace_id = gridmere_webhooks.workspace_id));
select app.open_webhooks('gridmere', 'public.gridmere_webhooks');

create view public.gridmere_webhook_logs with (security_invoker = true) as
select * from public.webhook_deliveries where app = 'gridmere';
revoke all on public.gridmere_webhook_logs from anon, authenticated;
grant select on public.gridmere_webhook_logs to authenticated, service_role;

create table public.enrichment_jobs (
  id uuid primary key default gen_random_uuid(),
  database_id uuid not null references public.databases (id) on delete cascade,
  row_id uuid not null references public.database_rows (id) on delete cascade,
  property_id uuid not null references public.database_properties (id) on delete cascade,
  source_type text not null,
  status text not null default 'pending' check (status in ('pending', 'running', 'failed', 'completed')),
  -- What the provider is asked for, besides the input.
  request jsonb not null default '{}',
  input_value text,
  error_message text,
  credits numeric not null default 0,
  started_at timestamptz,
  completed_at timestamptz,
  created_by uuid default auth.uid() references auth.users (id) on delete set null,
  created_at timestamptz not null default now()
);
create index on public.enrichment_jobs (database_id, created_at desc);
create index on public.enrichment_jobs (row_id);
create index on public.enrichment_jobs (property_id);
select app.protect_on_page('public.enrichment_jobs', 'database_id');
-- Jobs cost money: the function that starts them counts them, and people stop them or ask for another try.
revoke insert, update on public.enrichment_jobs from authenticated;
grant update (status, error_message, started_at, completed_at) on public.enrichment_jobs to authenticated;
create policy only_waiting on public.enrichment_jobs as restrictive for delete to authenticated using (status = 'pending');
create policy only_failed on public.enrichment_jobs as restrictive for update to authenticated
  using (status = 'failed') with check (status = 'pending');

select app.announce('public.sheets', 'public.sheet_databases', 'public.sheet_changes', 'public.gridmere_views',
  'public.gridmere_cell_comments', 'public.gridmere_dashboards');
select app.open_channels('gridmere-presence:', 'public.databases');
