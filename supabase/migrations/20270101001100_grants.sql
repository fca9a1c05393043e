-- Grants as people accept and sign them, and the base of the e-signature records.

-- ---------------------------------------------------------------- acceptance

-- Whoever takes an offer to one of the running states has accepted it.
create function app.note_acceptance() returns trigger language plpgsql set search_path = '' as $$
begin
  if old.status = 'offered' and new.accepted_at is null
    and new.status in ('accepted', 'vesting', 'fully_vested', 'exercised') then
    new.accepted_at := now();
  end if;
  return new;
end $$;
create trigger note_acceptance before update of status on public.sharewick_option_grants
  for each row execute function app.note_acceptance();

-- ---------------------------------------------------------------- agreements to sign

create table public.inkseal_documents (
  id uuid primary key default gen_random_uuid(),
  workspace_id uuid not null references public.workspaces (id) on delete cascade,
  title text not null check (trim(title) <> ''),
  description text,
  status text not null default 'draft' check (status in (
    'draft', 'sent', 'pending', 'in_progress', 'completed', 'declined', 'expired', 'voided')),
  document_type text not null default 'contract',
  priority text not null default 'medium',
  file_url text,
  signed_file_url text,
  file_name text,
  file_size bigint check (file_size >= 0),
  page_count integer check (page_count > 0),
  owner_id uuid default auth.uid() references auth.users (id) on delete set null,
  created_by uuid default auth.uid() references auth.users (id) on delete set null,
  template_id uuid,
  folder_id uuid,
  bulk_job_id uuid,
  expires_at timestamptz,
  scheduled_send_at timestamptz,
  completed_at timestamptz,
  voided_at timestamptz,
  message text,
  signing_order text check (signing_order in ('parallel', 'sequential')),
  tags text[] not null default '{}',
  custom_fields jsonb,
  envelope_id uuid,
  envelope_title text,
  created_at timestamptz not null default now(),
  updated_at timestamptz not null default now()
);
create index on public.inkseal_documents (workspace_id, created_at desc, id);
create index on public.inkseal_documents ((custom_fields -> 'sharewick' ->> 'grant_id'))
  where custom_fields -> 'sharewick' ? 'grant_id';

create table public.inkseal_signers (
  id uuid primary key default gen_random_uuid(),
  document_id uuid not null references public.inkseal_documents (id) on delete cascade,
  name text not null,
  email text not null default '',
  role text not null default 'signer',
  status text not null default 'pending',
  order_position integer not null default 0,
  auth_method text not null default 'email',
  signing_token text not null unique default replace(gen_random_uuid()::text || gen_random_uuid()::text, '-', ''),
  signed_at timestamptz,
  reminder_count integer not null default 0 check (reminder_count >= 0),
  reminders_paused boolean not null default false,
  reminders_snoozed_until timestamptz,
  created_at timestamptz not null default now(),
  updated_at timestamptz not null default now(),
  unique (id, document_id)
);
create index on public.inkseal_signers (document_id, order_position);

create table public.inkseal_fields (
  id uuid primary key default gen_random_uuid(),
  document_id uuid not null references public.inkseal_documents (id) on delete cascade,
  signer_id uuid,
  field_type text not null,
  page_number integer not null default 1 check (page_number > 0),
  x numeric not null default 0,
  y numeric not null default 0,
  width numeric not null default 180,
  height numeric not null default 50,
  required boolean not null default true,
  label text,
  placeholder text,
  default_value text,
  value text,
  font_size numeric not null default 12,
  font_family text,
  created_at timestamptz not null default now(),
  updated_at timestamptz not null default now(),
  foreign key (signer_id, document_id) references public.inkseal_signers (id, document_id)
    on delete set null (signer_id)
);
create index on public.inkseal_fields (document_id, page_number, created_at);
create index on public.inkseal_fields (signer_id);

-- Append-only: what happened to an agreement stays as it was written.
create table public.inkseal_audit_trail (
  id uuid primary key default gen_random_uuid(),
  document_id uuid not null references public.inkseal_documents (id) on delete cascade,
  signer_id uuid references public.inkseal_signers (id) on delete set null,
  action text not null,
  ip_address text,
  user_agent text,
  geolocation jsonb,
  metadata jsonb not null default '{}',
  created_at timestamptz not null default now()
);
create index on public.inkseal_audit_trail (document_id, created_at);
create index on public.inkseal_audit_trail (signer_id);

-- Agreements say what people are paid, and a signer's token signs in their name: editors only.
select app.protect_workspace('public.inkseal_documents', 'editor', 'editor');
do $$
declare v_table regclass;
begin
  foreach v_table in array array['public.inkseal_signers', 'public.inkseal_fields', 'public.inkseal_audit_trail']::regclass[] loop
    perform app.lock_table(v_table);
    -- The rules of the documents decide which ones there are.
    execute format('create policy of_document on %s to authenticated
      using (document_id in (select id from public.inkseal_documents))
      with check (document_id in (select id from public.inkseal_documents))', v_table);
  end loop;
end $$;
-- Whoever is held back in a company must not read its agreements through the workspace either.
create function app.my_reduced_workspaces() returns uuid[]
language sql stable security definer set search_path = '' as $$
  select coalesce(array_agg(distinct workspace_id), '{}') from public.sharewick_companies
  where id = any (app.my_member_companies()) and id <> all (app.my_companies('people', true))
$$;
create policy not_held_back on public.inkseal_documents as restrictive to authenticated
  using (workspace_id <> all ((select app.my_reduced_workspaces())::uuid[]));
-- The time of an entry is the database's own.
revoke insert, update, delete on public.inkseal_audit_trail from authenticated;
grant insert (document_id, signer_id, action, ip_address, user_agent, geolocation, metadata)
  on public.inkseal_audit_trail to authenticated;
select app.touches('public.inkseal_documents');
select app.touches('public.inkseal_signers');
select app.touches('public.inkseal_fields');
select app.announce('public.inkseal_documents', 'public.inkseal_signers');

create policy "grant agreements are for editors" on storage.objects as restrictive for select to authenticated
  using (bucket_id <> 'inkseal-documents' or split_part(name, '/', 2) <> 'grants'
    or (split_part(name, '/', 1) = any ((select app.my_folders('workspace', 'editor'))::text[])
      and split_part(name, '/', 1) <> all ((select app.my_reduced_workspaces())::text[])));

-- An agreement with its signers, their fields and the first line of its history, all or nothing.
-- Each signer brings a list "fields". Answers the new ids and the signers' tokens.
create function public.inkseal_add_envelope(p_document jsonb, p_signers jsonb, p_event jsonb default '{}')
returns jsonb language plpgsql set search_path = '' as $$
declare
  v_document public.inkseal_documents := jsonb_populate_record(null::public.inkseal_documents, p_document);
  v_signer jsonb;
  v_position bigint;
  v_added public.inkseal_signers;
  v_signers jsonb := '[]';
begin
  if jsonb_array_length(p_signers) = 0 then
    raise exception 'Add at least one signer' using errcode = '22023';
  end if;
  insert into public.inkseal_documents (
    workspace_id, title, description, status, document_type, priority, file_url, file_name, file_size,
    page_count, expires_at, message, signing_order, tags, custom_fields)
  values (
    v_document.workspace_id, v_document.title, v_document.description, coalesce(v_document.status, 'draft'),
    coalesce(v_document.document_type, 'contract'), coalesce(v_document.priority, 'medium'),
    v_document.file_url, v_document.file_name, v_document.file_size, v_document.page_count,
    v_document.expires_at, v_document.message, coalesce(v_document.signing_order, 'parallel'),
    coalesce(v_document.tags, '{}'), v_document.custom_fields)
  returning * into v_document;

  for v_signer, v_position in select value, ordinality - 1 from jsonb_array_elements(p_signers) with ordinality loop
    insert into public.inkseal_signers (document_id, name, email, order_position)
    values (v_document.id, trim(v_signer ->> 'name'), lower(trim(v_signer ->> 'email')), v_position)
    returning * into v_added;
    insert into public.inkseal_fields (document_id, signer_id, field_type, page_number, x, y, width, height, label)
    select v_document.id, v_added.id, f.field_type, f.page_number, f.x, f.y, f.width, f.height, f.label
    from jsonb_to_recordset(coalesce(v_signer -> 'fields', '[]')) as f (
      field_type text, page_number integer, x numeric, y numeric, width numeric, height numeric, label text);
    v_signers := v_signers || jsonb_build_object(
      'id', v_added.id, 'email', v_added.email, 'signing_token', v_added.signing_token);
  end loop;

  insert into public.inkseal_audit_trail (document_id, action, metadata)
  values (v_document.id, case v_document.status when 'draft' then 'created' else 'sent' end, p_event);
  return jsonb_build_object('id', v_document.id, 'signers', v_signers);
end $$;
select app.offer('public.inkseal_add_envelope(jsonb, jsonb, jsonb)', 'authenticated');
