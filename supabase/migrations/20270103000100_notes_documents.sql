-- Records stay in their workspace, and what belongs together on a page or in a document is written together.

-- ---------------------------------------------------------------- workspaces

-- Whoever edits in two workspaces could otherwise carry a record from one to the other, and go on reading and
-- deleting it there after they were removed from the first.
create function app.stay_in_workspace() returns trigger language plpgsql set search_path = '' as $$
begin
  raise exception 'This stays in its workspace.' using errcode = '42501';
end $$;

create function app.keep_in_workspace(p_table regclass) returns void language plpgsql set search_path = '' as $$
begin
  execute format('create or replace trigger keep_workspace before update of workspace_id on %s for each row
    when (new.workspace_id is distinct from old.workspace_id) execute function app.stay_in_workspace()', p_table);
end $$;

create or replace function app.protect_workspace(
  p_table regclass, p_read text default 'viewer', p_write text default 'editor'
) returns void language plpgsql set search_path = '' as $$
begin
  perform app.lock_table(p_table);
  perform app.keep_in_workspace(p_table);
  execute format('create policy read on %s for select to authenticated
    using (workspace_id = any ((select app.my_workspaces(%L))::uuid[]))', p_table, p_read);
  execute format('create policy add on %s for insert to authenticated
    with check (workspace_id = any ((select app.my_workspaces(%L))::uuid[]))', p_table, p_write);
  execute format('create policy change on %s for update to authenticated
    using (workspace_id = any ((select app.my_workspaces(%L))::uuid[]))', p_table, p_write);
  execute format('create policy remove on %s for delete to authenticated
    using (workspace_id = any ((select app.my_workspaces(%L))::uuid[]))', p_table, p_write);
end $$;

-- The tables that were protected before.
select app.keep_in_workspace(format('public.%I', tablename)::regclass) from pg_policies
where schemaname = 'public' and policyname = 'change' and qual like '(workspace_id = ANY (%app.my_workspaces(%';
drop function app.keep_workbook();

-- An editor can't hide a colleague's table by hanging it on a private page of their own.
create or replace function app.keep_table() returns trigger
language plpgsql security definer set search_path = '' as $$
declare
  v_old public.pages;
  v_new public.pages;
begin
  select * into v_old from public.pages where id = old.page_id;
  select * into v_new from public.pages where id = new.page_id;
  if v_new.workspace_id <> v_old.workspace_id then
    raise exception 'A table stays in its workspace.' using errcode = '42501';
  end if;
  if v_new.private_to is not null and v_new.private_to is distinct from v_old.private_to
    and v_new.private_to is distinct from new.created_by
  then
    raise exception 'Only who made this table can make it private.' using errcode = '42501';
  end if;
  return new;
end $$;

-- ---------------------------------------------------------------- tables on pages

-- Makes a table with its first columns and as many empty rows.
create function public.add_database(p_page_id uuid, p_name text, p_properties jsonb, p_row_count integer default 0)
returns setof public.databases language plpgsql set search_path = '' as $$
declare v_database public.databases;
begin
  insert into public.databases (page_id, name) values (p_page_id, p_name) returning * into v_database;
  insert into public.database_properties (database_id, name, type, is_title, options, position)
  select v_database.id, p.value ->> 'name', p.value ->> 'type', p.value ->> 'type' = 'title',
    coalesce(p.value -> 'options', '{}'), p.n - 1
  from jsonb_array_elements(p_properties) with ordinality p (value, n);
  insert into public.database_rows (database_id, position)
  select v_database.id, n from generate_series(0, least(p_row_count, 5000) - 1) n;
  return next v_database;
end $$;
select app.offer('public.add_database(uuid, text, jsonb, integer)', 'authenticated');

-- Adds a column, before another one or last, and the other side of a relation that has two.
create function public.add_property(
  p_database_id uuid, p_name text, p_type text, p_options jsonb default '{}', p_before_id uuid default null
) returns setof public.database_properties language plpgsql set search_path = '' as $$
declare
  v_property public.database_properties;
  v_others uuid[];
  v_place integer;
begin
  insert into public.database_properties (database_id, name, type, options, position)
  values (p_database_id, p_name, p_type, p_options,
    (select coalesce(max(position), -1) + 1 from public.database_properties where database_id = p_database_id))
  returning * into v_property;
  if p_type = 'relation' and p_options ->> 'isBidirectional' = 'true' then
    perform public.add_back_relation(v_property.id);
  end if;
  v_others := array(select id from public.database_properties
    where database_id = p_database_id and id <> v_property.id order by position, id);
  v_place := array_position(v_others, p_before_id);
  if v_place is not null then
    perform public.order_properties(p_database_id, v_others[:v_place - 1] || v_property.id || v_others[v_place:]);
  end if;
  return query select * from public.database_properties where id = v_property.id;
end $$;
select app.offer('public.add_property(uuid, text, text, jsonb, uuid)', 'authenticated');

-- The page on which a row goes on, made when it is first asked for. Two windows that ask at once get the same.
create function public.open_row_page(p_row_id uuid, p_title text) returns uuid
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
select app.offer('public.open_row_page(uuid, text)', 'authenticated');

-- ---------------------------------------------------------------- thousands of rows at once

-- As before. The ids are read first, so that the rows are found by them: otherwise each cell that is typed
-- would look through the rows of all tables.
create or replace function public.write_cells(p_cells jsonb) returns uuid[] language sql set search_path = '' as $$
  with cells as materialized (
    select key::uuid as id, value from jsonb_each(p_cells) where jsonb_typeof(value) = 'object'
  ), written as (
    update public.database_rows r set data = r.data || c.value from cells c where r.id = c.id returning r.id
  ) select coalesce(array_agg(id), '{}') from written
$$;

-- The three functions below compare rows with what they were. How, is planned when a single row changes and
-- kept for when thousands do. A full join is never made by comparing each row with each, which would take
-- longer than a statement may.

create or replace function app.keep_both_sides() returns trigger
language plpgsql security definer set search_path = '' as $$
declare v_links jsonb;
begin
  if tg_op = 'INSERT' then
    select jsonb_agg(jsonb_build_object('back_id', t.back_id, 'back_row', app.as_id(x), 'back_is_single', t.back_is_single,
      'row', r.id, 'is_new', true)) into v_links
    from new_rows r join app.two_way_relations t using (database_id)
    cross join jsonb_array_elements_text(app.list(r.data -> t.id::text)) x;
  elsif tg_op = 'DELETE' then
    select jsonb_agg(jsonb_build_object('back_id', t.back_id, 'back_row', app.as_id(x), 'back_is_single', t.back_is_single,
      'row', r.id, 'is_new', false)) into v_links
    from old_rows r join app.two_way_relations t using (database_id)
    cross join jsonb_array_elements_text(app.list(r.data -> t.id::text)) x;
  else
    with rows as materialized (
      select id, r.database_id, r.data, o.data as old_data from new_rows r full join old_rows o using (id)
    ), relations as materialized (
      select * from app.two_way_relations where database_id in (select database_id from rows)
    )
    select jsonb_agg(jsonb_build_object('back_id', t.back_id, 'back_row', app.as_id(x.id), 'back_is_single', t.back_is_single,
      'row', r.id, 'is_new', x.is_new)) into v_links
    from relations t join rows r using (database_id)
    cross join lateral (
      select coalesce(a, b) as id, b is null as is_new
      from jsonb_array_elements_text(app.list(r.data -> t.id::text)) a
      full join jsonb_array_elements_text(app.list(r.old_data -> t.id::text)) b on a = b
      where a is null or b is null
    ) x
    where r.data -> t.id::text is distinct from r.old_data -> t.id::text;
  end if;
  if v_links is not null then perform app.link_back(v_links); end if;
  return null;
end $$;

create or replace function app.name_row_pages() returns trigger
language plpgsql security definer set search_path = '' as $$
begin
  with rows as materialized (
    select r.page_id, r.database_id, r.data, o.data as old_data from new_rows r full join old_rows o using (id)
  )
  update public.pages p set title = app.row_page_title(r.data ->> t.id)
  from rows r cross join lateral (select app.title_property(r.database_id) as id) t
  where r.page_id is not null and p.id = r.page_id and p.is_database_row
    and r.data ->> t.id is distinct from r.old_data ->> t.id
    and p.title <> app.row_page_title(r.data ->> t.id)
    and app.shares_page(p.private_to, r.database_id);
  return null;
end $$;

create or replace function app.tell_row_webhooks() returns trigger
language plpgsql security definer set search_path = '' as $$
declare
  v_event constant text := case tg_op when 'INSERT' then 'row.created' when 'UPDATE' then 'row.updated' else 'row.deleted' end;
  v_table uuid;
  v_ids uuid[];
begin
  if current_setting('app.is_staging', true) = 'on' then return null; end if;
  for v_table in select distinct database_id from public.gridmere_webhooks where enabled and v_event = any (events) loop
    if tg_op = 'UPDATE' then
      -- A row that only moves holds what it held.
      with rows as materialized (
        select id, n.database_id, n.position, n.data, o.data as old_data from changed_rows n full join former_rows o using (id)
      )
      select array_agg(id order by position, id) into v_ids from rows
      where database_id = v_table and data is distinct from old_data;
    else
      select array_agg(id order by position, id) into v_ids from changed_rows where database_id = v_table;
    end if;
    perform app.tell_rows(v_table, v_event, v_ids, case when tg_op = 'DELETE' then '[]'::jsonb end);
  end loop;
  return null;
end $$;

-- ---------------------------------------------------------------- who signs a document

-- Adds recipients in their order, each signer with a request. They are listed by the time at which they were
-- added, which nobody else may choose, so it asks for the caller's right itself.
create function public.add_scrivana_recipients(p_document_id uuid, p_recipients jsonb)
returns setof public.scrivana_recipients language plpgsql security definer set search_path = '' as $$
declare v_since timestamptz;
begin
  -- Two windows at once would give the same place to two signers.
  perform from public.scrivana_documents
  where id = p_document_id and workspace_id = any (app.my_workspaces('editor')) for no key update;
  if not found then
    raise exception 'You can''t change this document, or it no longer exists.' using errcode = '42501';
  end if;
  select greatest(now(), max(created_at)) into v_since from public.scrivana_recipients where document_id = p_document_id;
  insert into public.scrivana_signatures (document_id, signer_id, signer_email, signer_name, position)
  select p_document_id, auth.uid(), coalesce(r.value ->> 'email', ''), r.value ->> 'name',
    (select coalesce(max(position), -1) from public.scrivana_signatures where document_id = p_document_id)
      + row_number() over (order by r.n)
  from jsonb_array_elements(p_recipients) with ordinality r (value, n) where r.value ->> 'role' = 'signer';
  return query
    insert into public.scrivana_recipients (id, document_id, name, email, role, color, created_at)
    select coalesce((r.value ->> 'id')::uuid, gen_random_uuid()), p_document_id, r.value ->> 'name',
      coalesce(r.value ->> 'email', ''), r.value ->> 'role', r.value ->> 'color', v_since + r.n * interval '1 microsecond'
    from jsonb_array_elements(p_recipients) with ordinality r (value, n)
    returning *;
end $$;
select app.offer('public.add_scrivana_recipients(uuid, jsonb)', 'authenticated');

-- Removes a recipient with the requests that wait for them. What they have signed stays on record.
create function public.remove_scrivana_recipient(p_recipient_id uuid) returns void
language plpgsql set search_path = '' as $$
declare v_gone public.scrivana_recipients;
begin
  delete from public.scrivana_recipients where id = p_recipient_id returning * into v_gone;
  if v_gone.id is null then
    raise exception 'You can''t change this document, or the recipient is gone.' using errcode = '42501';
  end if;
  if v_gone.role = 'signer' then
    -- Requests are known by their address, and by the name where they were made without one.
    delete from public.scrivana_signatures
    where document_id = v_gone.document_id and status = 'pending'
      and (signer_email = v_gone.email and v_gone.email <> '' or signer_email = '' and signer_name = v_gone.name);
  end if;
end $$;
select app.offer('public.remove_scrivana_recipient(uuid)', 'authenticated');

-- As before, and the copy's recipients stand in the same order.
create or replace function public.copy_scrivana_document(p_document_id uuid) returns uuid
language plpgsql set search_path = '' as $$
declare
  v_copy uuid;
  v_content text;
  v_recipients jsonb;
  v_recipient jsonb;
begin
  select content::text into v_content from public.scrivana_documents where id = p_document_id;
  insert into public.scrivana_documents
    (workspace_id, folder_id, title, category, word_count, variables, page_size, margin_size, watermark)
  select workspace_id, folder_id, coalesce(nullif(title, ''), 'Untitled Document') || ' (Copy)', category, word_count,
    variables, page_size, margin_size, watermark
  from public.scrivana_documents where id = p_document_id returning id into v_copy;
  if v_copy is null then
    raise exception 'This document no longer exists.' using errcode = '42501';
  end if;
  select jsonb_agg(to_jsonb(r) || jsonb_build_object('id', gen_random_uuid(), 'copied_id', id) order by created_at, id)
  into v_recipients from public.scrivana_recipients r where document_id = p_document_id;
  if v_recipients is not null then perform public.add_scrivana_recipients(v_copy, v_recipients); end if;
  for v_recipient in select jsonb_array_elements(v_recipients) loop
    v_content := replace(v_content, v_recipient ->> 'copied_id', v_recipient ->> 'id');
  end loop;
  update public.scrivana_documents set content = v_content::jsonb where id = v_copy;
  return v_copy;
end $$;
