create or replace function app.keep_spreadsheets() returns trigger
language plpgsql security definer set search_path = '' as $$
begin
  if tg_op = 'UPDATE' and new.title = old.title then return new; end if;
  -- It goes with its workspace.
  if tg_op = 'DELETE' and not exists (select from public.workspaces where id = old.workspace_id) then return old; end if;
  raise exception 'This page holds the spreadsheets of the workspace and has to stay.' using errcode = '42501';
end $$;

-- What happens to a page happens to all pages below it, those included that the caller's list didn't
-- hold yet.
create or replace function app.spread_page() returns trigger
language plpgsql security definer set search_path = '' as $$
begin
  if new.private_to is distinct from old.private_to then
    -- What colleagues wrote below it stays with them, whoever put it there. The page of a row goes with its table.
    update public.pages set parent_id = null, space = 'workspace', sidebar_section = 'default'
    where parent_id = new.id and new.private_to is not null and created_by is distinct from new.private_to and not is_database_row;
    update public.pages set private_to = new.private_to where parent_id = new.id;
    -- What was typed and deleted again before others could see the page is none of their business.
    delete from public.page_edits where page_id = new.id;
  end if;
  if new.deleted_at is distinct from old.deleted_at then
    update public.pages set deleted_at = new.deleted_at
    where parent_id = new.id and deleted_at is not distinct from old.deleted_at;
  end if;
  if new.archived_at is distinct from old.archived_at then
    update public.pages set archived_at = new.archived_at
    where parent_id = new.id and archived_at is not distinct from old.archived_at;
  end if;
  return null;
end $$;

create or replace function app.count_revision() returns trigger language plpgsql set search_path = '' as $$
begin
  new.content_revision := old.content_revision + (new.content_tiptap is distinct from old.content_tiptap)::int;
  return new;
end $$;

-- Pages are listed by their last change, and giving way to another page is none.
create or replace function app.touch_page() returns trigger language plpgsql set search_path = '' as $$
begin
  new.updated_at := case when new.position = old.position then now() else old.updated_at end;
  return new;
end $$;

-- A page's document, with the steps that led to it from an earlier revision where all of them are known.
create or replace function public.page_document(p_page_id uuid, p_since integer default null)
returns table (revision integer, document jsonb, steps jsonb)
language sql stable set search_path = '' as $$
  select p.content_revision, p.content_tiptap, s.steps
  from public.pages p left join lateral (
    select jsonb_path_query_array(jsonb_agg(e.steps order by e.revision), '$[*][*]') as steps
    from public.page_edits e where e.page_id = p.id and e.revision > p_since
    having count(*) = p.content_revision - p_since
  ) s on true
  where p.id = p_page_id
$$;
select app.offer('public.page_document(uuid,integer)', 'authenticated');

-- Only what is really stored gets here: steps that someone wrote by hand would keep others from saving.
create or replace function app.keep_page_steps(p_page_id uuid, p_revision integer, p_steps jsonb) returns void
language sql security definer set search_path = '' as $$
  insert into public.page_edits (page_id, revision, steps) values (p_page_id, p_revision, p_steps)
  on conflict (page_id, revision) do update set steps = excluded.steps;
  delete from public.page_edits where page_id = p_page_id and revision <= p_revision - 1000
$$;
grant execute on function app.keep_page_steps(uuid, integer, jsonb) to authenticated;

-- Stores a page's document if it is still the one that the writer began from; else answers with what
-- others stored meanwhile, for the writer to take in first.
create or replace function public.save_page_document(p_page_id uuid, p_revision integer, p_document jsonb, p_steps jsonb default null)
returns table (is_saved boolean, revision integer, document jsonb, steps jsonb)
language plpgsql set search_path = '' as $$
#variable_conflict use_column
declare v_revision integer;
begin
  update public.pages set content_tiptap = p_document
  where id = p_page_id and content_revision = p_revision returning content_revision into v_revision;
  if found then
    if v_revision > p_revision and p_steps is not null then
      perform app.keep_page_steps(p_page_id, v_revision, p_steps);
    end if;
    return query select true, v_revision, null::jsonb, null::jsonb;
    return;
  end if;
  return query select false, d.revision, d.document, d.steps from public.page_document(p_page_id, p_revision) d
    -- The same revision again: the row is there to read and not to change.
    where d.revision <> p_revision;
  if not found then
    raise exception 'You can''t change this page, or it no longer exists.' using errcode = '42501';
  end if;
end $$;
select app.offer('public.save_page_document(uuid,integer,jsonb,jsonb)', 'authenticated');

-- Puts a page among others, below a page or at the top of a space, and numbers them all in the order given.
create or replace function public.move_page(p_page_id uuid, p_parent_id uuid, p_space text, p_order uuid[]) returns void
language plpgsql set search_path = '' as $$
begin
  update public.pages set
    parent_id = p_parent_id,
    space = case when p_parent_id is null then p_space else space end,
    sidebar_section = case
      when p_parent_id is not null or space = p_space then sidebar_section
      when p_space = 'private' then 'private' else 'default' end
  where id = p_page_id;
  if not found then
    raise exception 'You can''t move this page, or it no longer exists.' using errcode = '42501';
  end if;
  update public.pages p set position = o.n - 1
  from unnest(p_order) with ordinality o (id, n)
  where p.id = o.id and p.parent_id is not distinct from p_parent_id
    and (p_parent_id is not null or p.space = p_space) and p.position <> o.n - 1;
end $$;
select app.offer('public.move_page(uuid,uuid,text,uuid[])', 'authenticated');

-- A page that is taken out of its colleagues' sight is taken from people outside as well, with all pages
-- below it. Its owner may share it anew.
create or replace function app.end_page_links() returns trigger
language plpgsql security definer set search_path = '' as $$
begin
  delete from public.page_links where page_id = new.id;
  return null;
end $$;

-- An editor can't hide a colleague's page by moving it below a private page of their own.
create or replace function app.place_page() returns trigger
language plpgsql security definer set search_path = '' as $$
declare v_is_moved constant boolean := tg_op = 'INSERT' or new.parent_id is distinct from old.parent_id;
begin
  if tg_op = 'UPDATE' and new.workspace_id <> old.workspace_id then
    raise exception 'A page stays in its workspace.' using errcode = '42501';
  end if;
  if tg_op = 'UPDATE' and new.deleted_at is distinct from old.deleted_at then
    new.deleted_by := case when new.deleted_at is not null then auth.uid() end;
  end if;
  -- Taken out of the trash while the page above it stays there, it would be nowhere to be seen.
  if tg_op = 'UPDATE' and old.deleted_at is not null and new.deleted_at is null
    and exists (select from public.pages where id = new.parent_id and deleted_at is not null)
  then
    new.parent_id := null;
    new.space := case when old.private_to is null then 'workspace' else 'private' end;
    new.private_to := old.private_to;
    return new;
  end if;
  if new.parent_id is null then
    new.private_to := case when new.space = 'private' then
      case when tg_op = 'UPDATE' then coalesce(old.private_to, new.created_by) else new.created_by end end;
    if new.space = 'private' and new.private_to is null then
      raise exception 'Only who made this page can make it private.' using errcode = '42501';
    end if;
    return new;
  end if;
  if tg_op = 'UPDATE' and v_is_moved then
    -- Two moves at once could put each page below the other.
    perform from public.workspaces where id = new.workspace_id for no key update;
    if exists (
      with recursive above as (
        select id, parent_id from public.pages where id = new.parent_id
        union select p.id, p.parent_id from public.pages p join above a on p.id = a.parent_id
      ) select from above where id = new.id
    ) then
      raise exception 'A page can''t be moved below itself.' using errcode = '23514';
    end if;
  end if;
  select private_to into new.private_to from public.pages where id = new.parent_id;
  -- Below someone's private page it is out of everyone else's sight, as if it had been made private.
  if tg_op = 'UPDATE' and v_is_moved and new.private_to is not null
    and new.private_to is distinct from old.private_to and new.private_to is distinct from new.created_by
  then
    raise exception 'Only who made this page can make it private.' using errcode = '42501';
  end if;
  return new;
end $$;

create or replace function app.reads_page(p_page_id uuid) returns boolean
language sql stable security definer set search_path = '' as $$
  select exists (select from public.pages where id = p_page_id
    and workspace_id = any (app.my_workspaces()) and (private_to is null or private_to = auth.uid()))
$$;

create or replace function app.free_files() returns trigger
language plpgsql security definer set search_path = '' as $$
begin
  delete from app.page_files where page_id = old.id;
  return old;
end $$;

-- The files that a page shows to people outside.
create or replace function public.files_of_page(p_page_id uuid) returns text[]
language sql stable security definer set search_path = '' as $$
  select coalesce(array_agg(path), '{}') from app.page_files where page_id = p_page_id
$$;
select app.offer('public.files_of_page(uuid)', 'service_role');

-- A row and its page go apart when one of them becomes private: neither tells its name to the other, and
-- the page outlasts the row.
create or replace function app.shares_page(p_private_to uuid, p_database_id uuid) returns boolean
language sql stable security definer set search_path = '' as $$
  select exists (select from public.databases d join public.pages p on p.id = d.page_id
    where d.id = p_database_id and p.private_to is not distinct from p_private_to)
$$;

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

-- Pages neither: one of another workspace would take the file from those whose it is.
create or replace function app.hold_files() returns trigger
language plpgsql security definer set search_path = '' as $$
begin
  -- Whoever writes a document names its files. A name alone gives no right to a file of someone else's page.
  insert into app.page_files (path, page_id)
  select path, new.id from app.files_in(new.content_tiptap) path
  where split_part(path, '/', 1) = new.workspace_id::text
    and not exists (select from app.page_files h where h.path = path.path and h.page_id = new.id)
    and (auth.uid() is null or app.may_use_note_files(array[path]))
  on conflict do nothing;
  return null;
end $$;

-- The page on which a row goes on, made when it is first asked for. Two windows that ask at once get the same.
create or replace function public.open_row_page(p_row_id uuid, p_title text) returns uuid
language plpgsql set search_path = '' as $$
declare
  v_row public.database_rows;
  v_page_id uuid;
begin
  select * into v_row from public.database_rows where id = p_row_id for no key update;
  if v_row.id is null then
    raise exception 'You can''t change this row, or it no longer exists.' using errcode = '42501';
  end if;
  if v_row.page_id is not null then return v_row.page_id; end if;
  insert into public.pages (workspace_id, parent_id, title, is_database_row)
  select p.workspace_id, p.id, app.row_page_title(p_title), true
  from public.databases d join public.pages p on p.id = d.page_id where d.id = v_row.database_id
  returning id into v_page_id;
  insert into public.blocks (page_id, content) values (v_page_id, '{"text": ""}');
  update public.database_rows set page_id = v_page_id where id = p_row_id;
  return v_page_id;
end $$;
select app.offer('public.open_row_page(uuid,text)', 'authenticated');

-- The pages that hold all words in their title or text, those with them in the title first.
create or replace function public.search_pages(p_workspace_id uuid, p_words text[])
returns table (id uuid, title text, icon text, excerpt text)
language sql stable set search_path = '' as $$
  select p.id, p.title, p.icon, app.excerpt(p.search_text, words)
  -- Of a whole passage that somebody pasted, the first words find it, and nobody else waits for the rest.
  from public.pages p, (select p_words[:20] offset 0) sought (words)
  where p.workspace_id = p_workspace_id and p.deleted_at is null and p.title <> '__gridmere_databases__'
    and app.has_words(concat_ws(' ', p.title, p.search_text), words)
  order by app.has_words(p.title, words) desc, p.updated_at desc, p.id limit 20
$$;
select app.offer('public.search_pages(uuid,text[])', 'authenticated');

-- Whoever read one row of a table or sheet had every page of the workspace listed first. Asked with "exists",
-- PostgreSQL looks up the one page, or lists them all where that is quicker.
create or replace function app.protect_on_page(p_table regclass, p_column text default 'page_id') returns void
language plpgsql set search_path = '' as $$
declare
  v_mine constant text := 'select id from public.pages where workspace_id = any ((select app.my_workspaces(''editor''))::uuid[])';
  v_is_in_database constant boolean := p_column = 'database_id';
  v_read constant text := format('exists (select from public.%I other where other.id = %s.%I)',
    case when v_is_in_database then 'databases' else 'pages' end, (select quote_ident(relname) from pg_class where oid = p_table), p_column);
  v_write constant text := format('%I in (%s)', p_column, case when v_is_in_database
    then format('select id from public.databases where page_id in (%s)', v_mine) else v_mine end);
begin
  perform app.protect_by(p_table, v_read, v_write);
end $$;

-- Files of notes are for those who may read a page or document that holds them, and those in a table's cells for
-- those who may read the table. What a page or document holds is never replaced or removed. A file that none
-- holds, such as one that is just being written about, is for the whole workspace.
create or replace function app.may_use_note_files(p_paths text[], p_write boolean default false) returns boolean
language sql stable security definer set search_path = '' as $$
  with files as (
    select path, case when path like '%/jotwell/tables/%' then app.as_id(split_part(path, '/', 4)) end as database_id
    from unnest(p_paths) path
  ), held as (
    select f.path, app.reads_page(h.page_id) as is_open, true as is_kept
    from files f join app.page_files h using (path)
    union all
    -- A document that was sent is for those who may see agreements, and so are its pictures.
    select f.path, case when d.record_id is not null then d.id = any (app.open_texts(array[d.id], false)) else
      d.workspace_id = any (case when d.was_sent then app.my_agreement_workspaces() else app.my_workspaces() end)
      and not (d.is_personal and d.id = any (app.my_closed_documents())) end, true
    from files f join app.document_files h using (path) join public.scrivana_documents d on d.id = h.document_id
    union all
    select f.path, app.reads_page(d.page_id), false from files f join public.databases d on d.id = f.database_id
  )
  select not exists (
    select from held group by path having not coalesce(bool_or(is_open), false) or p_write and bool_or(is_kept))
$$;
