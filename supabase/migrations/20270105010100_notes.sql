-- What was typed in a text, step by step, so that others who write in it at the same time find the place of
-- each letter. One row for each revision of the text; old ones go.
create table public.page_edits (
  page_id uuid not null references public.pages (id) on delete cascade,
  revision integer not null,
  steps jsonb not null check (jsonb_typeof(steps) = 'array'),
  primary key (page_id, revision)
);
select app.protect_on_page('public.page_edits');

create table public.scrivana_edits (
  document_id uuid not null references public.scrivana_documents (id) on delete cascade,
  revision integer not null,
  steps jsonb not null check (jsonb_typeof(steps) = 'array'),
  primary key (document_id, revision)
);
select app.protect_on_document('public.scrivana_edits');

-- Functions, written by `npm run migration`. Their current text stands in supabase/schemas/.
set check_function_bodies = off;
drop function save_page_document(uuid,integer,jsonb);

drop function save_scrivana_text(uuid,integer,jsonb,integer);

create or replace function app.with_ids(p_value jsonb, p_ids jsonb) returns jsonb
language plpgsql immutable set search_path = '' as $$
declare
  v_value text := p_value::text;
  v record;
begin
  for v in select key, value from jsonb_each_text(p_ids) loop v_value := replace(v_value, v.key, v.value); end loop;
  return v_value::jsonb;
end $$;

create or replace function app.copy_table(p_database_id uuid, p_page_id uuid) returns uuid
language plpgsql set search_path = '' as $$
declare
  v_copy uuid;
  v_ids jsonb;
begin
  insert into public.databases (page_id, name) select p_page_id, name from public.databases where id = p_database_id
  returning id into v_copy;
  select jsonb_object_agg(id, gen_random_uuid()) into v_ids from public.database_properties where database_id = p_database_id;
  insert into public.database_properties (id, database_id, name, type, is_title, position, options)
  select (v_ids ->> id::text)::uuid, v_copy, name, type, is_title, position,
    -- The other side of a relation belongs to the table that was there first.
    app.with_ids(options - '{backRelationPropertyId,sourceRelationPropertyId,isBackRelation,isBidirectional}'::text[], v_ids)
  from public.database_properties where database_id = p_database_id;
  insert into public.database_views
  select c.* from public.database_views v, jsonb_populate_record(null::public.database_views,
    app.with_ids(to_jsonb(v), v_ids) || jsonb_build_object('id', gen_random_uuid(), 'database_id', v_copy)) c
  where v.database_id = p_database_id;
  with copied as materialized (
    select id, parent_row_id, position, data, gen_random_uuid() as copy_id
    from public.database_rows where database_id = p_database_id
  )
  insert into public.database_rows (id, database_id, parent_row_id, position, data)
  select c.copy_id, v_copy, above.copy_id, c.position,
    (select coalesce(jsonb_object_agg(coalesce(v_ids ->> key, key), value), '{}') from jsonb_each(c.data))
  from copied c left join copied above on above.id = c.parent_row_id;
  return v_copy;
end $$;

create or replace function app.shows_table(p_document jsonb, p_database_id uuid) returns boolean
language sql immutable set search_path = '' as $$
  select jsonb_path_exists(p_document, '$.**.databaseId ? (@ == $id)', jsonb_build_object('id', p_database_id))
$$;

create or replace function public.place_table(p_database_id uuid, p_page_id uuid, p_is_second boolean) returns uuid
language plpgsql set search_path = '' as $$
declare v_page public.pages;
begin
  select p.* into v_page from public.databases d join public.pages p on p.id = d.page_id where d.id = p_database_id;
  if v_page.id is null then
    raise exception 'This table isn''t there any more, or you can''t see it.' using errcode = '42501';
  end if;
  if not p_is_second and v_page.id = p_page_id then return p_database_id; end if;
  if not p_is_second and v_page.title <> '__gridmere_databases__'
    and not coalesce(app.shows_table(v_page.content_tiptap, p_database_id), false)
  then
    begin
      update public.databases set page_id = p_page_id where id = p_database_id;
      if found then
        update public.pages set parent_id = p_page_id where parent_id = v_page.id and is_database_row
          and id in (select page_id from public.database_rows where database_id = p_database_id);
        return p_database_id;
      end if;
    exception when insufficient_privilege then
      -- A colleague's table isn't taken out of everyone's sight; its content is copied.
      null;
    end;
  end if;
  return app.copy_table(p_database_id, p_page_id);
end $$;

select app.offer('public.place_table(uuid,uuid,boolean)', 'authenticated');

create or replace function public.tables_off_page(p_page_id uuid) returns table (id uuid, name text, row_count bigint)
language sql stable set search_path = '' as $$
  select d.id, d.name, r.row_count
  from public.databases d join public.pages p on p.id = d.page_id
  cross join lateral (
    select count(*) as row_count from public.database_rows r where r.database_id = d.id and r.data <> '{}'
  ) r
  where d.page_id = p_page_id and p.title <> '__gridmere_databases__' and r.row_count > 0
    and not coalesce(app.shows_table(p.content_tiptap, d.id), false)
  order by d.created_at, d.id
$$;

select app.offer('public.tables_off_page(uuid)', 'authenticated');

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
      insert into public.page_edits (page_id, revision, steps) values (p_page_id, v_revision, p_steps);
      delete from public.page_edits where page_id = p_page_id and revision <= v_revision - 1000;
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

create or replace function public.scrivana_text(p_document_id uuid, p_since integer default null)
returns table (revision integer, content jsonb, steps jsonb)
language sql stable set search_path = '' as $$
  select d.content_revision, d.content, s.steps
  from public.scrivana_documents d left join lateral (
    select jsonb_path_query_array(jsonb_agg(e.steps order by e.revision), '$[*][*]') as steps
    from public.scrivana_edits e where e.document_id = d.id and e.revision > p_since
    having count(*) = d.content_revision - p_since
  ) s on true
  where d.id = p_document_id
$$;

select app.offer('public.scrivana_text(uuid,integer)', 'authenticated');

create or replace function public.save_scrivana_text(
  p_document_id uuid, p_revision integer, p_content jsonb, p_word_count integer, p_steps jsonb default null)
returns table (is_saved boolean, revision integer, content jsonb, steps jsonb)
language plpgsql set search_path = '' as $$
#variable_conflict use_column
declare v_revision integer;
begin
  update public.scrivana_documents set content = p_content, word_count = p_word_count
  where id = p_document_id and content_revision = p_revision returning content_revision into v_revision;
  if found then
    if v_revision > p_revision and p_steps is not null then
      insert into public.scrivana_edits (document_id, revision, steps) values (p_document_id, v_revision, p_steps);
      delete from public.scrivana_edits where document_id = p_document_id and revision <= v_revision - 1000;
    end if;
    return query select true, v_revision, null::jsonb, null::jsonb;
    return;
  end if;
  return query select false, t.revision, t.content, t.steps from public.scrivana_text(p_document_id, p_revision) t
    -- The same revision again: the row is there to read and not to change.
    where t.revision <> p_revision;
  if not found then
    raise exception 'You can''t change this document, or it no longer exists.' using errcode = '42501';
  end if;
end $$;

select app.offer('public.save_scrivana_text(uuid,integer,jsonb,integer,jsonb)', 'authenticated');

create or replace function app.change_document() returns trigger
language plpgsql security definer set search_path = '' as $$
begin
  new.content_revision := old.content_revision
    + ((new.content, new.variables) is distinct from (old.content, old.variables))::int;
  if new.content_revision > old.content_revision and old.is_locked and new.is_locked then
    raise exception 'This document is locked. Unlock it to change its text.' using errcode = 'PT409', detail = 'locked';
  end if;
  if new.content_revision > old.content_revision and new.content is not distinct from old.content then
    -- Who is writing meanwhile has nothing to take in.
    insert into public.scrivana_edits (document_id, revision, steps) values (new.id, new.content_revision, '[]');
  end if;
  if new.content_revision > old.content_revision and old.status = 'approved' and new.status = 'approved'
    and app.approved_status(new.id, new.content_revision) <> 'approved' then
    new.status := 'draft';
    perform app.log_document(new.id, 'approval_lapsed');
  end if;
  -- Documents are listed by their last change, and a star or a move to a folder is none.
  new.updated_at := case
    when (new.title, new.content, new.variables, new.status) is distinct from (old.title, old.content, old.variables, old.status)
    then now() else old.updated_at end;
  return new;
end $$;
set check_function_bodies = on;
-- End of the functions.
