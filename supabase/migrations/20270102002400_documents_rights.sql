-- What was approved or signed is the text as it stood then, and what a document holds is for its readers.

-- ---------------------------------------------------------------- approvals

-- Where a document stands by its approvals, of each person the latest; nothing where nobody was asked. Who
-- approved an earlier text has not approved this one.
create function app.approved_status(p_document_id uuid, p_revision integer) returns text
language sql stable security definer set search_path = '' as $$
  select case
    when count(*) = 0 then null
    when bool_or(status = 'rejected') then 'draft'
    when bool_or(status = 'pending') then 'in_review'
    when bool_and(content_revision = p_revision) then 'approved'
    else 'draft' end
  from (
    select distinct on (approver_id) status, content_revision from public.scrivana_approvals
    where document_id = p_document_id order by approver_id, created_at desc, id
  ) latest
$$;

-- Values such as a price are part of the text that people read: they count as a change of it. One that was
-- approved is a draft again.
create or replace function app.change_document() returns trigger
language plpgsql security definer set search_path = '' as $$
begin
  new.content_revision := old.content_revision
    + ((new.content, new.variables) is distinct from (old.content, old.variables))::int;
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

create or replace function app.decide_approval() returns trigger
language plpgsql security definer set search_path = '' as $$
declare v_revision integer;
begin
  if old.status <> 'pending' then
    raise exception 'This was decided already.' using errcode = 'PT409', detail = 'decided';
  end if;
  -- Nobody changes the text between this look at it and the decision.
  select content_revision into v_revision from public.scrivana_documents where id = new.document_id for share;
  if new.status <> 'pending' and new.content_revision is distinct from v_revision then
    raise exception 'The text has changed since you read it. Look at it once more, then decide.'
      using errcode = 'PT409', detail = 'text_changed';
  end if;
  new.decided_at := case when new.status <> 'pending' then now() end;
  return new;
end $$;

create or replace function app.follow_approvals() returns trigger
language plpgsql security definer set search_path = '' as $$
declare v_document_id constant uuid := coalesce(new.document_id, old.document_id);
begin
  if tg_op = 'UPDATE' then
    perform app.log_document(v_document_id, new.status, jsonb_strip_nulls(jsonb_build_object('comment', new.comment)));
  elsif tg_op = 'INSERT' then
    perform app.log_document(v_document_id, 'approval_requested', jsonb_build_object('approver_id', new.approver_id));
  end if;
  update public.scrivana_documents d set status = s.status
  from (select coalesce(app.approved_status(id, content_revision), 'draft') as status
    from public.scrivana_documents where id = v_document_id) s
  where d.id = v_document_id and d.status in ('draft', 'in_review', 'approved') and d.status <> s.status;
  return null;
end $$;

-- ---------------------------------------------------------------- status and history

-- People set the status by hand, but say nothing that approvers or signers have yet to say. Each such change
-- is logged here, whichever way it came.
create function app.set_document_status() returns trigger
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
create trigger set_status after update of status on public.scrivana_documents for each row
  when (old.status is distinct from new.status and current_user = 'authenticated')
  execute function app.set_document_status();

-- What the backend itself notes is not for people to write.
create policy own_acts on public.scrivana_activity as restrictive for insert to authenticated with check (action <> all (
  '{status_changed,approval_requested,approved,rejected,approval_lapsed,signed_by_all,signature_declined}'));

-- ---------------------------------------------------------------- agreements

-- Which agreement a document was sent as is for link_scrivana_agreement to say. A column added later is
-- granted by name.
revoke insert, update on public.scrivana_documents from authenticated;
grant insert (id, workspace_id, folder_id, title, category, content, word_count, variables, status, is_starred,
  is_archived, is_locked, page_size, margin_size, watermark, created_by, created_at, updated_at),
  update (workspace_id, folder_id, title, category, content, word_count, variables, status, is_starred,
  is_archived, is_locked, page_size, margin_size, watermark, updated_at)
  on public.scrivana_documents to authenticated;

create function app.status_by_agreement(p_status text) returns text language sql immutable set search_path = '' as $$
  select case when p_status in ('sent', 'pending', 'in_progress') then 'sent'
    when p_status in ('completed', 'declined') then p_status end
$$;

-- The document is linked before its agreement goes out, and follows it from then on: a window that closes in
-- between leaves no agreement that its document doesn't know.
create or replace function app.follow_agreement() returns trigger
language plpgsql security definer set search_path = '' as $$
declare v_document record;
begin
  for v_document in
    select id, status from public.scrivana_documents
    where agreement_id = new.id and status <> app.status_by_agreement(new.status) for update
  loop
    update public.scrivana_documents set status = app.status_by_agreement(new.status) where id = v_document.id;
    if new.status in ('completed', 'declined') then
      perform app.log_document(v_document.id, case new.status when 'completed' then 'signed_by_all' else 'signature_declined' end);
    else
      perform app.log_document(v_document.id, 'status_changed',
        jsonb_build_object('from', v_document.status, 'to', 'sent'), coalesce(auth.uid(), new.created_by));
    end if;
  end loop;
  return null;
end $$;
drop trigger follow_agreement on public.inkseal_documents;
create trigger follow_agreement after update of status on public.inkseal_documents for each row
  when (app.status_by_agreement(old.status) is distinct from app.status_by_agreement(new.status))
  execute function app.follow_agreement();

-- ---------------------------------------------------------------- versions

-- Versions are taken by this function alone: a number out of line would keep all later ones from being taken.
revoke insert on public.scrivana_versions from authenticated;
create or replace function public.keep_scrivana_version(p_document_id uuid, p_content jsonb, p_summary text default 'Auto-saved')
returns integer language plpgsql security definer set search_path = '' as $$
declare
  v_number integer;
  v_content jsonb;
begin
  -- Two windows at once would take the same number.
  perform from public.scrivana_documents
  where id = p_document_id and workspace_id = any (app.my_workspaces('editor')) for no key update;
  if not found then
    raise exception 'You can''t change this document, or it no longer exists.' using errcode = '42501';
  end if;
  select version_number, content into v_number, v_content from public.scrivana_versions
  where document_id = p_document_id order by version_number desc limit 1;
  if v_content = p_content then return v_number; end if;
  v_number := coalesce(v_number, 0) + 1;
  insert into public.scrivana_versions (document_id, version_number, content, change_summary)
  values (p_document_id, v_number, p_content, p_summary);
  return v_number;
end $$;

-- ---------------------------------------------------------------- comments

-- Whoever deletes their comment takes none of the answers along that others wrote.
alter table public.scrivana_comments drop constraint scrivana_comments_parent_id_document_id_fkey,
  add foreign key (parent_id, document_id) references public.scrivana_comments (id, document_id)
    on delete set null (parent_id);

-- ---------------------------------------------------------------- files

-- Which documents hold a stored file.
create table app.document_files (
  path text not null,
  document_id uuid not null references public.scrivana_documents (id) on delete cascade,
  primary key (path, document_id)
);
create index on app.document_files (document_id);

-- As before, and documents hold their files as pages do: for their readers, and never replaced or removed.
create or replace function public.may_use_note_files(p_paths text[], p_write boolean default false) returns boolean
language sql stable security definer set search_path = '' as $$
  with files as (
    select path, case when path like '%/jotwell/tables/%' then app.as_id(split_part(path, '/', 4)) end as database_id
    from unnest(p_paths) path where path ~ '^[^/]+/(editor|jotwell)/'
  ), held as (
    select f.path, app.reads_page(h.page_id) as is_open, true as is_kept
    from files f join app.page_files h using (path)
    union all
    select f.path, d.workspace_id = any (app.my_workspaces()), true
    from files f join app.document_files h using (path) join public.scrivana_documents d on d.id = h.document_id
    union all
    select f.path, app.reads_page(d.page_id), false from files f join public.databases d on d.id = f.database_id
  )
  select not exists (
    select from held group by path having not coalesce(bool_or(is_open), false) or p_write and bool_or(is_kept))
$$;

create function app.hold_document_files() returns trigger
language plpgsql security definer set search_path = '' as $$
begin
  -- Whoever writes a document names its files. A name alone gives no right to a file of someone else's page,
  -- or of another workspace.
  insert into app.document_files (path, document_id)
  select path, new.id from app.files_in(new.content) path
  where split_part(path, '/', 1) = new.workspace_id::text
    and not exists (select from app.document_files h where h.document_id = new.id and h.path = path.path)
    and (auth.uid() is null or public.may_use_note_files(array[path]))
  on conflict do nothing;
  return null;
end $$;
create trigger hold_files after insert or update of content on public.scrivana_documents for each row
  when (new.content is not null) execute function app.hold_document_files();

-- Pages neither: one of another workspace would take the file from those whose it is.
create or replace function app.hold_files() returns trigger
language plpgsql security definer set search_path = '' as $$
begin
  -- Whoever writes a document names its files. A name alone gives no right to a file of someone else's page.
  insert into app.page_files (path, page_id)
  select path, new.id from app.files_in(new.content_tiptap) path
  where split_part(path, '/', 1) = new.workspace_id::text
    and not exists (select from app.page_files h where h.path = path.path and h.page_id = new.id)
    and (auth.uid() is null or public.may_use_note_files(array[path]))
  on conflict do nothing;
  return null;
end $$;
delete from app.page_files h using public.pages p
where p.id = h.page_id and split_part(h.path, '/', 1) <> p.workspace_id::text;

-- Of what was written before, a document holds what its maker may read.
insert into app.document_files (path, document_id)
select path, d.id from public.scrivana_documents d cross join app.files_in(d.content) path
where d.content is not null and split_part(path, '/', 1) = d.workspace_id::text and (
  not exists (select from app.page_files h where h.path = path.path)
  or exists (select from app.page_files h join public.pages p on p.id = h.page_id
    where h.path = path.path and (p.private_to is null or p.private_to = d.created_by)));

-- The files that a document shows to people outside.
create function public.files_of_document(p_document_id uuid) returns text[]
language sql stable security definer set search_path = '' as $$
  select coalesce(array_agg(path), '{}') from app.document_files where document_id = p_document_id
$$;
select app.offer('public.files_of_document(uuid)', 'service_role');
