-- What belongs to a private page stays with it: its files, its name and the page itself.

-- ---------------------------------------------------------------- files

-- Which pages hold a stored file. A file of a private page that was deleted stays here without a page, so
-- that nobody may open it; one of a colleagues' page is forgotten.
create table app.page_files (
  path text not null,
  page_id uuid references public.pages (id) on delete set null,
  unique nulls not distinct (path, page_id)
);
create index on app.page_files (page_id);

-- The files that a document shows, as the editor stores them: by three attributes, or by an address alone.
create function app.files_in(p_document jsonb) returns setof text
language sql immutable set search_path = '' as $$
  with files as (
    select coalesce(
      (attrs ->> 'data-s3-workspace') || '/' || (attrs ->> 'data-s3-app') || '/' || (attrs ->> 'data-s3-key'),
      substring(coalesce(attrs ->> 'src', attrs ->> 'url') from '[0-9a-f-]{36}/(?:editor|jotwell)/[^?#]+')) as path
    from jsonb_path_query(p_document, '$.**.attrs') attrs
    where jsonb_typeof(attrs) = 'object'
  )
  select distinct path from files where path ~ '^[^/]+/(editor/(images|videos|audio)|jotwell)/' and length(path) <= 1000
$$;

create function app.reads_page(p_page_id uuid) returns boolean
language sql stable security definer set search_path = '' as $$
  select exists (select from public.pages where id = p_page_id
    and workspace_id = any (app.my_workspaces()) and (private_to is null or private_to = auth.uid()))
$$;

-- Files of notes are for those who may read a page that holds them, and those in a table's cells for those
-- who may read the table. What a page holds is never replaced or removed. A file that no page holds, such as
-- one that is just being written about, is for the whole workspace.
create function public.may_use_note_files(p_paths text[], p_write boolean default false) returns boolean
language sql stable security definer set search_path = '' as $$
  with files as (
    select path, case when path like '%/jotwell/tables/%' then app.as_id(split_part(path, '/', 4)) end as database_id
    from unnest(p_paths) path where path ~ '^[^/]+/(editor|jotwell)/'
  ), held as (
    select f.path, app.reads_page(h.page_id) as is_open, true as is_page
    from files f join app.page_files h using (path)
    union all
    select f.path, app.reads_page(d.page_id), false from files f join public.databases d on d.id = f.database_id
  )
  select not exists (
    select from held group by path having not coalesce(bool_or(is_open), false) or p_write and bool_or(is_page))
$$;

select app.offer('public.may_use_note_files(text[], boolean)', 'authenticated');

create function app.hold_files() returns trigger
language plpgsql security definer set search_path = '' as $$
begin
  -- Whoever writes a document names its files. A name alone gives no right to a file of someone else's page.
  insert into app.page_files (path, page_id)
  select path, new.id from app.files_in(new.content_tiptap) path
  where not exists (select from app.page_files h where h.path = path.path and h.page_id = new.id)
    and (auth.uid() is null or public.may_use_note_files(array[path]))
  on conflict do nothing;
  return null;
end $$;
create trigger hold_files after insert or update of content_tiptap on public.pages for each row
  when (new.content_tiptap is not null) execute function app.hold_files();
insert into app.page_files (path, page_id)
select path, p.id from public.pages p cross join app.files_in(p.content_tiptap) path where p.content_tiptap is not null;

create function app.free_files() returns trigger
language plpgsql security definer set search_path = '' as $$
begin
  delete from app.page_files where page_id = old.id;
  return old;
end $$;
create trigger free_files before delete on public.pages for each row
  when (old.private_to is null) execute function app.free_files();

-- The files that a page shows to people outside.
create function public.files_of_page(p_page_id uuid) returns text[]
language sql stable security definer set search_path = '' as $$
  select coalesce(array_agg(path), '{}') from app.page_files where page_id = p_page_id
$$;
select app.offer('public.files_of_page(uuid)', 'service_role');

-- The name of a page's cover begins with the page's id. Whoever knows its address sees it; only those who may
-- read the page find, replace or remove it.
create policy covers_of_own_pages on storage.objects as restrictive to authenticated
  using (bucket_id <> 'page-covers' or app.reads_page(app.as_id(left(split_part(name, '/', 2), 36))));

-- ---------------------------------------------------------------- rows and their pages

-- A row and its page go apart when one of them becomes private: neither tells its name to the other, and
-- the page outlasts the row.
create function app.shares_page(p_private_to uuid, p_database_id uuid) returns boolean
language sql stable security definer set search_path = '' as $$
  select exists (select from public.databases d join public.pages p on p.id = d.page_id
    where d.id = p_database_id and p.private_to is not distinct from p_private_to)
$$;

create or replace function app.remove_row_pages() returns trigger
language plpgsql security definer set search_path = '' as $$
begin
  -- The table may be gone already, and with it whose it was.
  delete from public.pages where is_database_row and id in (select page_id from old_rows)
    and (private_to is null or private_to = auth.uid() or auth.uid() is null);
  return null;
end $$;

create or replace function app.name_row_pages() returns trigger
language plpgsql security definer set search_path = '' as $$
begin
  update public.pages p set title = app.row_page_title(r.data ->> t.id)
  from new_rows r join old_rows o using (id)
  cross join lateral (select app.title_property(r.database_id) as id) t
  where r.page_id is not null and p.id = r.page_id and p.is_database_row
    and r.data ->> t.id is distinct from o.data ->> t.id
    and p.title <> app.row_page_title(r.data ->> t.id)
    and app.shares_page(p.private_to, r.database_id);
  return null;
end $$;

create or replace function app.name_page_row() returns trigger
language plpgsql security definer set search_path = '' as $$
begin
  update public.database_rows r
  set data = r.data || jsonb_build_object(t.id, case when new.title = 'Untitled' then '' else new.title end)
  from (select id, app.title_property(database_id) as title_id from public.database_rows
    where page_id = new.id and app.shares_page(new.private_to, database_id)) o
  cross join lateral (select o.title_id as id) t
  where r.id = o.id and t.id is not null and app.row_page_title(r.data ->> t.id) <> new.title;
  return null;
end $$;

-- ---------------------------------------------------------------- relations with a private table

-- Whether a table stands on a private page of someone other than the caller. The backend's own work has no
-- caller and reaches every table.
create function app.is_closed_table(p_database_id uuid) returns boolean
language sql stable security definer set search_path = '' as $$
  select exists (select from public.databases d join public.pages p on p.id = d.page_id
    where d.id = p_database_id and p.private_to <> auth.uid())
$$;

create or replace function app.part_relation() returns trigger
language plpgsql security definer set search_path = '' as $$
begin
  delete from public.database_properties
  where id = app.as_id(old.options ->> 'backRelationPropertyId') and options ->> 'sourceRelationPropertyId' = old.id::text
    and not app.is_closed_table(database_id);
  -- What stays, as the other side or as a private column of someone else, goes on as a relation of its own.
  update public.database_properties
  set options = options - '{backRelationPropertyId,sourceRelationPropertyId,isBackRelation,isBidirectional}'::text[]
  where id in (app.as_id(old.options ->> 'sourceRelationPropertyId'), app.as_id(old.options ->> 'backRelationPropertyId'))
    and old.id::text in (options ->> 'backRelationPropertyId', options ->> 'sourceRelationPropertyId');
  return null;
end $$;

-- As before, but a link from a shared table writes nothing into a private one of someone else.
create or replace function app.link_back(p_links jsonb) returns void language sql set search_path = '' as $$
  with changed as (
    select l.back_id, l.back_row, bool_or(l.back_is_single) as is_single,
      array_agg(l.row order by l.row) filter (where l.is_new) as added,
      coalesce(array_agg(l.row) filter (where not l.is_new), '{}') as removed
    from jsonb_to_recordset(p_links) l (back_id uuid, back_row uuid, back_is_single boolean, row text, is_new boolean)
    group by 1, 2
  ), columns as (
    select id, database_id from public.database_properties
    where id in (select back_id from changed) and not app.is_closed_table(database_id)
  ), cells as (
    select r.id, c.back_id, c.is_single, c.added,
      array(select x from jsonb_array_elements_text(app.list(r.data -> c.back_id::text)) x where x <> all (c.removed)) as kept
    from changed c join columns p on p.id = c.back_id
    join public.database_rows r on r.id = c.back_row and r.database_id = p.database_id
  ), patches as (
    select id, jsonb_object_agg(back_id, case
      when is_single and added is not null then to_jsonb(added[1:1])
      when kept = '{}' and added is null then 'null'
      else to_jsonb(kept || array(select x from unnest(added) x where x <> all (kept))) end) as patch
    from cells group by id
  )
  update public.database_rows r set data = r.data || p.patch from patches p
  where r.id = p.id and exists (
    select from jsonb_each(p.patch) cell where coalesce(r.data -> cell.key, 'null') <> cell.value)
$$;

-- ---------------------------------------------------------------- comments

-- Whoever deletes their comment takes none of the answers along that others wrote.
alter table public.page_comments drop constraint page_comments_parent_id_page_id_fkey,
  add foreign key (parent_id, page_id) references public.page_comments (id, page_id) on delete set null (parent_id);
