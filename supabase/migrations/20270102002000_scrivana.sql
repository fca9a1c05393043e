-- Business documents: contracts, proposals and letters, with everything that people do around them.

-- ---------------------------------------------------------------- folders

create table public.scrivana_folders (
  id uuid primary key default gen_random_uuid(),
  workspace_id uuid not null references public.workspaces (id) on delete cascade,
  name text not null default 'New Folder' check (trim(name) <> ''),
  parent_id uuid,
  created_by uuid default auth.uid() references auth.users (id) on delete set null,
  created_at timestamptz not null default now(),
  updated_at timestamptz not null default now(),
  unique (id, workspace_id),
  foreign key (parent_id, workspace_id) references public.scrivana_folders (id, workspace_id) on delete cascade
);
create index on public.scrivana_folders (workspace_id, name);
create index on public.scrivana_folders (parent_id);
select app.touches('public.scrivana_folders');
select app.protect_workspace('public.scrivana_folders');
-- A folder stays where it was made, so none can end up inside itself.
revoke update on public.scrivana_folders from authenticated;
grant update (name, updated_at) on public.scrivana_folders to authenticated;

-- ---------------------------------------------------------------- documents

create table public.scrivana_documents (
  id uuid primary key default gen_random_uuid(),
  workspace_id uuid not null references public.workspaces (id) on delete cascade,
  folder_id uuid,
  title text default 'Untitled Document',
  category text,
  content jsonb,
  -- Counts the changes of the text, so that nobody writes over one that they haven't seen.
  content_revision integer not null default 0,
  word_count integer not null default 0,
  -- The words of the text, to be searched.
  search_text text generated always as
    (jsonb_path_query_array(content, 'strict $.** ? (@.type == "text").text')::text) stored,
  variables jsonb not null default '{}' check (jsonb_typeof(variables) = 'object'),
  status text not null default 'draft'
    check (status in ('draft', 'in_review', 'approved', 'sent', 'completed', 'declined')),
  is_starred boolean not null default false,
  is_archived boolean not null default false,
  is_locked boolean not null default false,
  page_size text not null default 'a4' check (page_size in ('a4', 'letter', 'legal')),
  margin_size text not null default 'normal' check (margin_size in ('normal', 'narrow', 'wide')),
  watermark text check (length(watermark) between 1 and 40),
  -- The agreement that it was last sent as.
  agreement_id uuid references public.inkseal_documents (id) on delete set null,
  created_by uuid default auth.uid() references auth.users (id) on delete set null,
  created_at timestamptz not null default now(),
  updated_at timestamptz not null default now(),
  unique (id, workspace_id),
  foreign key (folder_id, workspace_id) references public.scrivana_folders (id, workspace_id) on delete set null (folder_id)
);
create index on public.scrivana_documents (workspace_id, updated_at desc);
create index on public.scrivana_documents (folder_id);
create index on public.scrivana_documents (agreement_id);

create function app.change_document() returns trigger language plpgsql set search_path = '' as $$
begin
  new.content_revision := old.content_revision + (new.content is distinct from old.content)::int;
  -- Documents are listed by their last change, and a star or a move to a folder is none.
  new.updated_at := case
    when (new.title, new.content, new.variables, new.status) is distinct from (old.title, old.content, old.variables, old.status)
    then now() else old.updated_at end;
  return new;
end $$;
create trigger change_document before update on public.scrivana_documents
  for each row execute function app.change_document();

select app.protect_workspace('public.scrivana_documents');
select app.stamp('public.scrivana_documents', '{updated_at}');

-- What stood in a folder moves to the one around it.
create function app.empty_document_folder() returns trigger
language plpgsql security definer set search_path = '' as $$
begin
  if exists (select from public.workspaces where id = old.workspace_id) then
    update public.scrivana_documents set folder_id = old.parent_id where folder_id = old.id;
    update public.scrivana_folders set parent_id = old.parent_id where parent_id = old.id;
  end if;
  return old;
end $$;
create trigger empty_folder before delete on public.scrivana_folders
  for each row execute function app.empty_document_folder();

-- Stores a text if it is still the one that the writer began from; else answers with what others stored
-- meanwhile, for the writer to take in first.
create function public.save_scrivana_text(p_document_id uuid, p_revision integer, p_content jsonb, p_word_count integer)
returns table (is_saved boolean, revision integer, content jsonb)
language plpgsql set search_path = '' as $$
#variable_conflict use_column
declare v_document public.scrivana_documents;
begin
  update public.scrivana_documents set content = p_content, word_count = p_word_count
  where id = p_document_id and content_revision = p_revision returning * into v_document;
  if found then
    return query select true, v_document.content_revision, null::jsonb;
    return;
  end if;
  select * into v_document from public.scrivana_documents where id = p_document_id;
  -- The same revision again: the row is there to read and not to change.
  if not found or v_document.content_revision = p_revision then
    raise exception 'You can''t change this document, or it no longer exists.' using errcode = '42501';
  end if;
  return query select false, v_document.content_revision, v_document.content;
end $$;
select app.offer('public.save_scrivana_text(uuid, integer, jsonb, integer)', 'authenticated');

-- Some of a document's variables, and those that go. Others may be filling in the rest.
create function public.change_scrivana_variables(p_document_id uuid, p_patch jsonb, p_removed text[] default '{}')
returns jsonb language sql set search_path = '' as $$
  update public.scrivana_documents set variables = (variables - p_removed) || p_patch
  where id = p_document_id returning variables
$$;
select app.offer('public.change_scrivana_variables(uuid, jsonb, text[])', 'authenticated');

-- ---------------------------------------------------------------- what belongs to a document

-- Whoever can read a document reads what belongs to it, and editors of its workspace change that. The
-- documents are worked out once per statement.
create function app.protect_on_document(p_table regclass, p_read text default 'viewer') returns void
language plpgsql set search_path = '' as $$
declare
  v_rule constant text := 'document_id in (select id from public.scrivana_documents
    where workspace_id = any ((select app.my_workspaces(%L))::uuid[]))';
  v_read constant text := format(v_rule, p_read);
  v_write constant text := format(v_rule, 'editor');
begin
  perform app.lock_table(p_table);
  execute format('create policy read on %s for select to authenticated using (%s)', p_table, v_read);
  execute format('create policy add on %s for insert to authenticated with check (%s)', p_table, v_write);
  execute format('create policy change on %s for update to authenticated using (%s)', p_table, v_write);
  execute format('create policy remove on %s for delete to authenticated using (%s)', p_table, v_write);
end $$;

create table public.scrivana_versions (
  id uuid primary key default gen_random_uuid(),
  document_id uuid not null references public.scrivana_documents (id) on delete cascade,
  version_number integer not null,
  content jsonb not null,
  change_summary text,
  created_by uuid default auth.uid() references auth.users (id) on delete set null,
  created_at timestamptz not null default now(),
  unique (document_id, version_number)
);
select app.protect_on_document('public.scrivana_versions');
-- A version is what people go back to: it stays as it was taken.
revoke update, delete on public.scrivana_versions from authenticated;

-- Takes a version of a text and answers with its number; the newest one again if it holds the same.
create function public.keep_scrivana_version(p_document_id uuid, p_content jsonb, p_summary text default 'Auto-saved')
returns integer language plpgsql set search_path = '' as $$
declare
  v_number integer;
  v_content jsonb;
begin
  -- Two windows at once would take the same number.
  perform from public.scrivana_documents where id = p_document_id for no key update;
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
select app.offer('public.keep_scrivana_version(uuid, jsonb, text)', 'authenticated');

create table public.scrivana_comments (
  id uuid primary key default gen_random_uuid(),
  document_id uuid not null references public.scrivana_documents (id) on delete cascade,
  author_id uuid default auth.uid() references auth.users (id) on delete set null,
  content text not null check (trim(content) <> ''),
  -- The passage that it is about, as it was then.
  highlighted_text text,
  position_from integer,
  position_to integer,
  parent_id uuid,
  resolved boolean not null default false,
  created_at timestamptz not null default now(),
  unique (id, document_id),
  foreign key (parent_id, document_id) references public.scrivana_comments (id, document_id) on delete cascade
);
create index on public.scrivana_comments (document_id, created_at);
create index on public.scrivana_comments (parent_id);
select app.protect_on_document('public.scrivana_comments');
-- Everyone can close a thread; its words are their writer's.
create policy own_name on public.scrivana_comments as restrictive for insert to authenticated
  with check (author_id = (select auth.uid()));
create policy own_words on public.scrivana_comments as restrictive for delete to authenticated
  using (author_id = (select auth.uid()));
revoke update on public.scrivana_comments from authenticated;
grant update (resolved) on public.scrivana_comments to authenticated;

-- What happened to a document. Nobody rewrites it.
create table public.scrivana_activity (
  id uuid primary key default gen_random_uuid(),
  document_id uuid not null references public.scrivana_documents (id) on delete cascade,
  action text not null check (trim(action) <> ''),
  details jsonb not null default '{}',
  created_by uuid default auth.uid() references auth.users (id) on delete set null,
  created_at timestamptz not null default now()
);
create index on public.scrivana_activity (document_id, created_at desc);
select app.protect_on_document('public.scrivana_activity');
revoke update, delete on public.scrivana_activity from authenticated;

-- ---------------------------------------------------------------- approvals

create table public.scrivana_approvals (
  id uuid primary key default gen_random_uuid(),
  document_id uuid not null references public.scrivana_documents (id) on delete cascade,
  approver_id uuid not null references auth.users (id) on delete cascade,
  message text,
  status text not null default 'pending' check (status in ('pending', 'approved', 'rejected')),
  comment text,
  -- The state of the text that was decided on: what is written later wasn't approved.
  content_revision integer,
  requested_by uuid default auth.uid() references auth.users (id) on delete set null,
  decided_at timestamptz,
  created_at timestamptz not null default now()
);
create index on public.scrivana_approvals (document_id, created_at);
create index on public.scrivana_approvals (approver_id) where status = 'pending';
select app.protect_on_document('public.scrivana_approvals');
revoke insert, update on public.scrivana_approvals from authenticated;
grant insert (document_id, approver_id, message) on public.scrivana_approvals to authenticated;
grant update (status, comment, content_revision) on public.scrivana_approvals to authenticated;
-- Whoever was asked decides, also with no more than the right to read.
alter policy change on public.scrivana_approvals
  using (approver_id = (select auth.uid()) and document_id in (select id from public.scrivana_documents));
create policy undecided on public.scrivana_approvals as restrictive for delete to authenticated
  using (status = 'pending');

-- ---------------------------------------------------------------- recipients and signatures

create table public.scrivana_recipients (
  id uuid primary key default gen_random_uuid(),
  document_id uuid not null references public.scrivana_documents (id) on delete cascade,
  name text not null check (trim(name) <> ''),
  email text not null default '',
  role text not null default 'signer',
  color text not null default '#6366f1',
  created_at timestamptz not null default now(),
  updated_at timestamptz not null default now()
);
create index on public.scrivana_recipients (document_id, created_at);
select app.touches('public.scrivana_recipients');
select app.protect_on_document('public.scrivana_recipients');

create table public.scrivana_signatures (
  id uuid primary key default gen_random_uuid(),
  document_id uuid not null references public.scrivana_documents (id) on delete cascade,
  -- Who asked for the signature. Signers need no account, so this says nothing of what they may do.
  signer_id uuid default auth.uid() references auth.users (id) on delete set null,
  signer_email text not null default '',
  signer_name text not null,
  position integer not null default 0,
  status text not null default 'pending',
  agreement_signer_id uuid references public.inkseal_signers (id) on delete set null,
  created_at timestamptz not null default now()
);
create index on public.scrivana_signatures (document_id, position);
create index on public.scrivana_signatures (agreement_signer_id);
select app.protect_on_document('public.scrivana_signatures');
revoke insert, update on public.scrivana_signatures from authenticated;
grant insert (document_id, signer_id, signer_email, signer_name, position) on public.scrivana_signatures to authenticated;
create policy own_name on public.scrivana_signatures as restrictive for insert to authenticated
  with check (signer_id = (select auth.uid()));
create policy unsigned on public.scrivana_signatures as restrictive for delete to authenticated
  using (status = 'pending');

-- After a document was sent: its requests become those of the agreement's signers, and follow them.
create function public.link_scrivana_agreement(p_document_id uuid, p_agreement_id uuid) returns void
language plpgsql security definer set search_path = '' as $$
begin
  if not exists (
    select from public.scrivana_documents d join public.inkseal_documents a using (workspace_id)
    where d.id = p_document_id and a.id = p_agreement_id and d.workspace_id = any (app.my_agreement_workspaces())
  ) then
    raise exception 'You can''t send this document, or it no longer exists.' using errcode = '42501';
  end if;
  update public.scrivana_documents set agreement_id = p_agreement_id where id = p_document_id;
  -- What was signed in an earlier agreement stays on record.
  delete from public.scrivana_signatures s where s.document_id = p_document_id and (s.status = 'pending'
    or s.agreement_signer_id in (select id from public.inkseal_signers where document_id = p_agreement_id));
  insert into public.scrivana_signatures (document_id, signer_id, signer_email, signer_name, position, status, agreement_signer_id)
  select p_document_id, auth.uid(), email, name, order_position, status, id
  from public.inkseal_signers where document_id = p_agreement_id and role <> 'cc';
end $$;
select app.offer('public.link_scrivana_agreement(uuid, uuid)', 'authenticated');

create function app.follow_signer() returns trigger
language plpgsql security definer set search_path = '' as $$
begin
  update public.scrivana_signatures set status = new.status where agreement_signer_id = new.id;
  return null;
end $$;
create trigger follow_signer after update of status on public.inkseal_signers for each row
  when (old.status is distinct from new.status) execute function app.follow_signer();

-- Copies a document with its text, setup and recipients. The signing fields of the copy are those of its
-- own recipients.
create function public.copy_scrivana_document(p_document_id uuid) returns uuid
language plpgsql set search_path = '' as $$
declare
  v_copy uuid;
  v_content text;
  v_recipient public.scrivana_recipients;
  v_recipient_id uuid;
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
  for v_recipient in select * from public.scrivana_recipients where document_id = p_document_id order by created_at, id loop
    v_recipient_id := gen_random_uuid();
    insert into public.scrivana_recipients (id, document_id, name, email, role, color)
    values (v_recipient_id, v_copy, v_recipient.name, v_recipient.email, v_recipient.role, v_recipient.color);
    v_content := replace(v_content, v_recipient.id::text, v_recipient_id::text);
  end loop;
  insert into public.scrivana_signatures (document_id, signer_id, signer_email, signer_name, position)
  select v_copy, auth.uid(), email, name, row_number() over (order by created_at, id) - 1
  from public.scrivana_recipients where document_id = v_copy and role = 'signer';
  update public.scrivana_documents set content = v_content::jsonb where id = v_copy;
  return v_copy;
end $$;
select app.offer('public.copy_scrivana_document(uuid)', 'authenticated');

-- ---------------------------------------------------------------- library and links

-- Passages that a workspace uses again and again.
create table public.scrivana_library (
  id uuid primary key default gen_random_uuid(),
  workspace_id uuid not null references public.workspaces (id) on delete cascade,
  category text not null default 'general' check (category in ('legal', 'company', 'pricing', 'general')),
  title text not null check (trim(title) <> ''),
  content jsonb not null,
  created_by uuid default auth.uid() references auth.users (id) on delete set null,
  created_at timestamptz not null default now(),
  updated_at timestamptz not null default now()
);
create index on public.scrivana_library (workspace_id, category, title);
select app.touches('public.scrivana_library');
select app.protect_workspace('public.scrivana_library');

create table public.scrivana_share_links (
  id uuid primary key default gen_random_uuid(),
  document_id uuid not null references public.scrivana_documents (id) on delete cascade,
  -- The link's secret. It stays readable to those who may copy the link.
  token text not null unique default replace(gen_random_uuid()::text || gen_random_uuid()::text, '-', ''),
  -- Who it was mailed to, if anyone.
  email text check (email = lower(trim(email)) and email like '%_@_%'),
  can_download boolean not null default true,
  is_active boolean not null default true,
  expires_at timestamptz,
  created_by uuid default auth.uid() references auth.users (id) on delete set null,
  created_at timestamptz not null default now(),
  updated_at timestamptz not null default now()
);
create index on public.scrivana_share_links (document_id, created_at desc);
select app.touches('public.scrivana_share_links');
select app.protect_on_document('public.scrivana_share_links', 'editor');
select app.open_outside('public.scrivana_share_links', 'scrivana');

-- ---------------------------------------------------------------- branding

-- How a person's booking page and documents look. Both share the logo, the colours and the footer.
create table public.booking_page_branding (
  id uuid primary key default gen_random_uuid(),
  user_id uuid not null unique default auth.uid() references auth.users (id) on delete cascade,
  logo_url text,
  primary_color text,
  accent_color text,
  text_color text,
  custom_welcome_text text,
  footer_text text,
  hide_powered_by boolean not null default false,
  document_font text,
  document_company_name text,
  created_at timestamptz not null default now(),
  updated_at timestamptz not null default now()
);
select app.touches('public.booking_page_branding');
select app.protect_personal('public.booking_page_branding');

-- ---------------------------------------------------------------- live

select app.announce('public.scrivana_documents', 'public.scrivana_folders', 'public.scrivana_versions',
  'public.scrivana_comments', 'public.scrivana_activity', 'public.scrivana_approvals', 'public.scrivana_recipients',
  'public.scrivana_signatures', 'public.scrivana_library');
select app.open_channels('scrivana-presence-', 'public.scrivana_documents');
