-- Steps of a text are written by the functions that store it, and by nobody else.
select app.only_read('public.page_edits');
select app.only_read('public.scrivana_edits');
-- Functions, written by `npm run migration`. Their current text stands in supabase/schemas/.
set check_function_bodies = off;
create or replace function app.is_closed_table(p_database_id uuid) returns boolean
language sql stable security definer set search_path = '' as $$
  select exists (select from public.databases d join public.pages p on p.id = d.page_id
    where d.id = p_database_id and auth.uid() is not null
      and (p.private_to <> auth.uid() or p.workspace_id <> all (app.my_workspaces('editor'))))
$$;

create or replace function app.keep_page_steps(p_page_id uuid, p_revision integer, p_steps jsonb) returns void
language sql security definer set search_path = '' as $$
  insert into public.page_edits (page_id, revision, steps) values (p_page_id, p_revision, p_steps)
  on conflict (page_id, revision) do update set steps = excluded.steps;
  delete from public.page_edits where page_id = p_page_id and revision <= p_revision - 1000
$$;

grant execute on function app.keep_page_steps(uuid, integer, jsonb) to authenticated;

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
    select f.path, d.workspace_id = any (case when d.was_sent then app.my_agreement_workspaces() else app.my_workspaces() end), true
    from files f join app.document_files h using (path) join public.scrivana_documents d on d.id = h.document_id
    union all
    select f.path, app.reads_page(d.page_id), false from files f join public.databases d on d.id = f.database_id
  )
  select not exists (
    select from held group by path having not coalesce(bool_or(is_open), false) or p_write and bool_or(is_kept))
$$;

create or replace function app.keep_document_steps(p_document_id uuid, p_revision integer, p_steps jsonb) returns void
language sql security definer set search_path = '' as $$
  insert into public.scrivana_edits (document_id, revision, steps) values (p_document_id, p_revision, p_steps)
  on conflict (document_id, revision) do update set steps = excluded.steps;
  delete from public.scrivana_edits where document_id = p_document_id and revision <= p_revision - 1000
$$;

grant execute on function app.keep_document_steps(uuid, integer, jsonb) to authenticated;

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
      perform app.keep_document_steps(p_document_id, v_revision, p_steps);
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
    perform app.keep_document_steps(new.id, new.content_revision, '[]');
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

create or replace function app.take_scrivana_document(p_document_id uuid) returns void
language plpgsql security definer set search_path = '' as $$
begin
  perform from public.scrivana_documents
  where id = p_document_id
    and workspace_id = any (case when was_sent then app.my_agreement_workspaces() else app.my_workspaces('editor') end)
  for no key update;
  if not found then
    raise exception 'You can''t change this document, or it no longer exists.' using errcode = '42501';
  end if;
end $$;

create or replace function public.keep_scrivana_version(p_document_id uuid, p_content jsonb, p_summary text default 'Auto-saved')
returns integer language plpgsql security definer set search_path = '' as $$
declare
  v_number integer;
  v_content jsonb;
begin
  -- Two windows at once would take the same number.
  perform app.take_scrivana_document(p_document_id);
  select version_number, content into v_number, v_content from public.scrivana_versions
  where document_id = p_document_id order by version_number desc limit 1;
  if v_content = p_content then return v_number; end if;
  v_number := coalesce(v_number, 0) + 1;
  insert into public.scrivana_versions (document_id, version_number, content, change_summary)
  values (p_document_id, v_number, p_content, p_summary);
  return v_number;
end $$;

select app.offer('public.keep_scrivana_version(uuid,jsonb,text)', 'authenticated');

create or replace function public.add_scrivana_recipients(p_document_id uuid, p_recipients jsonb)
returns setof public.scrivana_recipients language plpgsql security definer set search_path = '' as $$
declare v_since timestamptz;
begin
  -- Two windows at once would give the same place to two signers.
  perform app.take_scrivana_document(p_document_id);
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

select app.offer('public.add_scrivana_recipients(uuid,jsonb)', 'authenticated');
set check_function_bodies = on;
-- End of the functions.
