-- What stood in a folder moves to the one around it.
create or replace function app.empty_document_folder() returns trigger
language plpgsql security definer set search_path = '' as $$
begin
  if exists (select from public.workspaces where id = old.workspace_id) then
    update public.scrivana_documents set folder_id = old.parent_id where folder_id = old.id;
    update public.scrivana_folders set parent_id = old.parent_id where parent_id = old.id;
  end if;
  return old;
end $$;

-- A document's text, with the steps that led to it from an earlier revision where all of them are known.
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

-- As with pages: what someone wrote by hand would keep others from saving.
create or replace function app.keep_document_steps(p_document_id uuid, p_revision integer, p_steps jsonb) returns void
language sql security definer set search_path = '' as $$
  insert into public.scrivana_edits (document_id, revision, steps) values (p_document_id, p_revision, p_steps)
  on conflict (document_id, revision) do update set steps = excluded.steps;
  delete from public.scrivana_edits where document_id = p_document_id and revision <= p_revision - 1000
$$;
grant execute on function app.keep_document_steps(uuid, integer, jsonb) to authenticated;

-- Stores a text if it is still the one that the writer began from; else answers with what others stored
-- meanwhile, for the writer to take in first.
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

-- Some of a document's variables, and those that go. Others may be filling in the rest.
create or replace function public.change_scrivana_variables(p_document_id uuid, p_patch jsonb, p_removed text[] default '{}')
returns jsonb language sql set search_path = '' as $$
  update public.scrivana_documents set variables = (variables - p_removed) || p_patch
  where id = p_document_id returning variables
$$;
select app.offer('public.change_scrivana_variables(uuid,jsonb,text[])', 'authenticated');

-- Whoever can read a document reads what belongs to it, and editors of its workspace change that. The
-- documents are worked out once per statement.
create or replace function app.protect_on_document(p_table regclass, p_read text default 'viewer') returns void
language plpgsql set search_path = '' as $$
declare
  v_rule constant text := 'document_id in (select id from public.scrivana_documents
    where workspace_id = any ((select app.my_workspaces(%L))::uuid[]))';
  v_read constant text := format(v_rule, p_read);
  v_write constant text := format(v_rule, 'editor');
begin
  perform app.protect_by(p_table, v_read, v_write);
end $$;

create or replace function app.log_document(p_document_id uuid, p_action text, p_details jsonb default '{}', p_user_id uuid default auth.uid())
returns void language sql security definer set search_path = '' as $$
  insert into public.scrivana_activity (document_id, action, details, created_by)
  values (p_document_id, p_action, p_details, p_user_id)
$$;
revoke all on function app.log_document(uuid,text,jsonb,uuid) from public, anon, authenticated, service_role;

-- Counts that a link was opened; who looks again within half an hour is still reading.
create or replace function public.count_scrivana_view(p_link_id uuid) returns void
language sql security definer set search_path = '' as $$
  update public.scrivana_share_links set view_count = view_count + 1, last_viewed_at = now()
  where id = p_link_id and (last_viewed_at is null or last_viewed_at < now() - interval '30 minutes')
$$;
select app.offer('public.count_scrivana_view(uuid)', 'service_role');

-- Values such as a price are part of the text that people read: they count as a change of it. One that was
-- approved is a draft again.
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

-- People set the status by hand, but say nothing that approvers or signers have yet to say. Each such change
-- is logged here, whichever way it came.
create or replace function app.set_document_status() returns trigger
language plpgsql security definer set search_path = '' as $$
begin
  if new.status = 'approved' and app.approved_status(new.id, new.content_revision) <> 'approved' then
    raise exception 'Not everyone who was asked has approved this text.' using errcode = 'PT409', detail = 'not_approved';
  end if;
  if new.status = 'completed' and exists (select from public.inkseal_documents
    where id = new.agreement_id and status in ('sent', 'pending', 'in_progress')) then
    raise exception 'Not everyone has signed yet.' using errcode = 'PT409', detail = 'not_signed';
  end if;
  perform app.log_document(new.id, 'status_changed', jsonb_build_object('from', old.status, 'to', new.status));
  return null;
end $$;

create or replace function app.status_by_agreement(p_status text) returns text language sql immutable set search_path = '' as $$
  select case when p_status in ('sent', 'pending', 'in_progress') then 'sent'
    when p_status in ('completed', 'declined') then p_status end
$$;

-- For functions that write past the row rules: lets in whom those would, one after the other.
create or replace function app.take_scrivana_document(p_document_id uuid) returns void
language plpgsql security definer set search_path = '' as $$
begin
  perform from public.scrivana_documents
  where id = p_document_id and case when record_id is not null then id = any (app.open_texts(array[id], true)) else
    (workspace_id = any (case when was_sent then app.my_agreement_workspaces() else app.my_workspaces('editor') end)
      or is_personal and workspace_id = any (app.my_hiring_workspaces()))
    and not (is_personal and id = any (app.my_closed_documents())) end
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

create or replace function app.hold_document_files() returns trigger
language plpgsql security definer set search_path = '' as $$
begin
  -- Whoever writes a document names its files. A name alone gives no right to a file of someone else's page,
  -- or of another workspace.
  insert into app.document_files (path, document_id)
  select path, new.id from app.files_in(new.content) path
  where split_part(path, '/', 1) = new.workspace_id::text
    and not exists (select from app.document_files h where h.document_id = new.id and h.path = path.path)
    and (auth.uid() is null or app.may_use_note_files(array[path]))
  on conflict do nothing;
  return null;
end $$;

-- The files that a document shows to people outside.
create or replace function public.files_of_document(p_document_id uuid) returns text[]
language sql stable security definer set search_path = '' as $$
  select coalesce(array_agg(path), '{}') from app.document_files where document_id = p_document_id
$$;
select app.offer('public.files_of_document(uuid)', 'service_role');

-- The copy of a letter that was sent says what the letter says, so it is closed to the same people.
create or replace function app.close_copy(p_copy_id uuid, p_document_id uuid) returns void
language sql security definer set search_path = '' as $$
  update public.scrivana_documents c set was_sent = true from public.scrivana_documents d
  where c.id = p_copy_id and d.id = p_document_id and d.was_sent
$$;
grant execute on function app.close_copy(uuid, uuid) to authenticated;

-- Copies a document with its text, setup and recipients, who stand in the same order. The signing fields of the
-- copy are those of its own recipients.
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
    (workspace_id, folder_id, title, category, is_personal, word_count, variables, page_size, margin_size, watermark)
  select workspace_id, folder_id, coalesce(nullif(title, ''), 'Untitled Document') || ' (Copy)', category, is_personal, word_count,
    variables, page_size, margin_size, watermark
  from public.scrivana_documents where id = p_document_id
    -- The text of another app's record is copied with the record, by its app.
    and record_id is null returning id into v_copy;
  if v_copy is null then
    raise exception 'This document no longer exists.' using errcode = '42501';
  end if;
  perform app.close_copy(v_copy, p_document_id);
  select jsonb_agg(to_jsonb(r) || jsonb_build_object('id', gen_random_uuid(), 'copied_id', id) order by created_at, id)
  into v_recipients from public.scrivana_recipients r where document_id = p_document_id;
  if v_recipients is not null then perform public.add_scrivana_recipients(v_copy, v_recipients); end if;
  for v_recipient in select jsonb_array_elements(v_recipients) loop
    v_content := replace(v_content, v_recipient ->> 'copied_id', v_recipient ->> 'id');
  end loop;
  update public.scrivana_documents set content = v_content::jsonb where id = v_copy;
  return v_copy;
end $$;
select app.offer('public.copy_scrivana_document(uuid)', 'authenticated');

create or replace function public.search_documents(p_workspace_id uuid, p_words text[])
returns table (id uuid, title text, excerpt text)
language sql stable set search_path = '' as $$
  select d.id, d.title, app.excerpt(d.search_text, words)
  from public.scrivana_documents d, (select p_words[:20] offset 0) sought (words)
  where d.workspace_id = p_workspace_id and d.record_id is null
    and app.has_words(concat_ws(' ', d.title, d.search_text), words)
  order by app.has_words(d.title, words) desc, d.updated_at desc, d.id limit 20
$$;
select app.offer('public.search_documents(uuid,text[])', 'authenticated');

-- The documents whose texts hold all words.
create or replace function public.documents_with(p_workspace_id uuid, p_words text[]) returns setof uuid
language sql stable set search_path = '' as $$
  select id from public.scrivana_documents, (select p_words[:20] offset 0) sought (words)
  where workspace_id = p_workspace_id and record_id is null and app.has_words(search_text, words)
  order by updated_at desc, id
$$;
select app.offer('public.documents_with(uuid,text[])', 'authenticated');

-- What is locked stands still, and what was sent out is its sender's, or an admin's, to delete.
create or replace function app.keep_written_document() returns trigger language plpgsql set search_path = '' as $$
begin
  if old.is_locked then
    raise exception '“%” is locked. Unlock it to delete it.', coalesce(nullif(old.title, ''), 'Untitled Document')
      using errcode = 'PT409', detail = 'locked';
  elsif old.was_sent and not old.workspace_id = any (app.my_workspaces('admin')) and not exists (
    select from public.inkseal_documents a where a.id = old.agreement_id and app.is_own_agreement(a))
  then
    raise exception '“%” was sent to be signed. Only its sender or an admin can delete it.', coalesce(nullif(old.title, ''), 'Untitled Document')
      using errcode = '42501';
  end if;
  return old;
end $$;
