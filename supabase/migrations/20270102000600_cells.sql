-- Rows that go on on a page of their own, and tables that follow one in Notion.

-- A row that only gives way to another one wasn't changed.
drop trigger touch on public.database_rows;
create trigger touch before update on public.database_rows for each row
  when (old.position = new.position) execute function app.touch();

-- ---------------------------------------------------------------- a row and its page have one name

create function app.title_property(p_database_id uuid) returns text
language sql stable set search_path = '' as $$
  select id::text from public.database_properties where database_id = p_database_id and is_title order by position, id limit 1
$$;

create function app.row_page_title(p_cell text) returns text language sql immutable set search_path = '' as $$
  -- That name is kept for the page that holds the spreadsheets.
  select case when coalesce(p_cell, '') in ('', '__gridmere_databases__') then 'Untitled' else p_cell end
$$;

create function app.name_row_pages() returns trigger
language plpgsql security definer set search_path = '' as $$
begin
  update public.pages p set title = app.row_page_title(r.data ->> t.id)
  from new_rows r join old_rows o using (id)
  cross join lateral (select app.title_property(r.database_id) as id) t
  where r.page_id is not null and p.id = r.page_id and p.is_database_row
    and r.data ->> t.id is distinct from o.data ->> t.id
    and p.title <> app.row_page_title(r.data ->> t.id);
  return null;
end $$;
create trigger name_pages after update on public.database_rows referencing old table as old_rows new table as new_rows
  for each statement execute function app.name_row_pages();

create function app.name_page_row() returns trigger
language plpgsql security definer set search_path = '' as $$
begin
  update public.database_rows r
  set data = r.data || jsonb_build_object(t.id, case when new.title = 'Untitled' then '' else new.title end)
  from (select id, app.title_property(database_id) as title_id from public.database_rows where page_id = new.id) o
  cross join lateral (select o.title_id as id) t
  where r.id = o.id and t.id is not null and app.row_page_title(r.data ->> t.id) <> new.title;
  return null;
end $$;
create trigger name_row after update of title on public.pages for each row
  when (new.is_database_row and old.title <> new.title) execute function app.name_page_row();

-- ---------------------------------------------------------------- tables that follow one in Notion

-- A workspace's key to its own Notion. Only functions read it; the page learns that there is one.
create table public.notion_connections (
  workspace_id uuid primary key references public.workspaces (id) on delete cascade,
  token text not null check (trim(token) <> ''),
  created_at timestamptz not null default now(),
  updated_at timestamptz not null default now()
);
select app.touches('public.notion_connections');
select app.protect_workspace('public.notion_connections', 'viewer', 'admin');
select app.hide_columns('public.notion_connections', 'token');

create function public.set_notion_token(p_workspace_id uuid, p_token text) returns void
language sql set search_path = '' as $$
  insert into public.notion_connections (workspace_id, token) values (p_workspace_id, trim(p_token))
  on conflict (workspace_id) do update set token = trim(p_token)
$$;
select app.offer('public.set_notion_token(uuid, text)', 'authenticated');

create table public.notion_database_links (
  database_id uuid primary key references public.databases (id) on delete cascade,
  -- It becomes part of an address.
  notion_database_id uuid not null,
  last_synced_at timestamptz,
  -- The rows that came from there, so that a full sync knows which of them have gone.
  row_ids uuid[] not null default '{}',
  created_by uuid default auth.uid() references auth.users (id) on delete set null,
  created_at timestamptz not null default now()
);
select app.protect_on_page('public.notion_database_links', 'database_id');
