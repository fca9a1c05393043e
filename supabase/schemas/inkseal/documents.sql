create or replace function app.my_agreement_workspaces() returns uuid[]
language sql stable security definer set search_path = '' as $$
  select coalesce(array_agg(id), '{}') from unnest(app.my_workspaces('editor')) id
  where id <> all (app.my_reduced_workspaces())
$$;

-- A request may bring as many signers and fields as it may add rows: more would hold up everybody else.
create or replace function app.require_few_fields(p_signers jsonb, p_most integer default 5000) returns void
language plpgsql immutable set search_path = '' as $$
begin
  if p_most < (select count(*) + sum(jsonb_array_length(app.list(s -> 'fields'))) from jsonb_array_elements(app.list(p_signers)) s) then
    raise exception 'These are too many fields at once: at most % can be sent.', p_most using errcode = 'PT413', detail = 'too_many';
  end if;
end $$;

create or replace function public.inkseal_add_envelope(p_document jsonb, p_signers jsonb, p_event jsonb default '{}')
returns jsonb language plpgsql security definer set search_path = '' as $$
begin
  if not app.may_send((p_document ->> 'workspace_id')::uuid, (p_document ->> 'is_personal')::boolean) then
    raise exception 'You can''t send agreements in this workspace.' using errcode = '42501';
  end if;
  perform app.require_few_fields(p_signers);
  return app.write_envelope(p_document, p_signers, p_event || jsonb_build_object('user_id', auth.uid()));
end $$;
select app.offer('public.inkseal_add_envelope(jsonb,jsonb,jsonb)', 'authenticated');

-- Records of the e-signature app in a workspace. Like the agreements themselves they are for editors, and
-- not for whoever one of the workspace's companies holds back.
create or replace function app.protect_signing(p_table regclass, p_read text default 'editor', p_write text default 'editor')
returns void language plpgsql set search_path = '' as $$
begin
  perform app.protect_workspace(p_table, p_read, p_write);
  execute format('create policy not_held_back on %s as restrictive to authenticated
    using (workspace_id <> all ((select app.my_reduced_workspaces())::uuid[]))', p_table);
end $$;

-- Rows of one agreement, found through "document_id": open to whoever the agreement is open to.
create or replace function app.protect_agreement(p_table regclass) returns void language plpgsql set search_path = '' as $$
begin
  perform app.lock_table(p_table);
  execute format('create policy of_document on %s to authenticated
    using (document_id in (select id from public.inkseal_documents))
    with check (document_id in (select id from public.inkseal_documents))', p_table);
end $$;

-- What the backend alone writes and people read.
create or replace function app.only_read(p_table regclass) returns void language plpgsql set search_path = '' as $$
begin
  execute format('revoke insert, update, delete on %s from authenticated', p_table);
end $$;

create or replace function app.keep_author() returns trigger language plpgsql set search_path = '' as $$
begin
  if tg_op = 'INSERT' then
    new.author_id := auth.uid();
  elsif new.author_id is distinct from old.author_id or new.document_id <> old.document_id
    or new.content is distinct from old.content and old.author_id is distinct from auth.uid() then
    raise exception 'Only its author can change what this says.' using errcode = '42501';
  end if;
  return new;
end $$;

-- What somebody has said goes when they take it back, or an admin removes it.
create or replace function app.keep_words() returns trigger language plpgsql set search_path = '' as $$
begin
  if old.author_id is distinct from auth.uid() and not exists (
    select from public.inkseal_documents where id = old.document_id and workspace_id = any (app.my_workspaces('admin'))
  ) then
    raise exception 'Only its author or an admin can delete this.' using errcode = '42501';
  end if;
  return old;
end $$;

create or replace function app.number_version() returns trigger
language plpgsql security definer set search_path = '' as $$
begin
  -- Two people who save at the same moment go one after the other.
  perform from public.inkseal_documents where id = new.document_id for no key update;
  select coalesce(max(version_number), 0) + 1 into new.version_number
  from public.inkseal_document_versions where document_id = new.document_id;
  return new;
end $$;

create or replace function app.link_signer() returns trigger
language plpgsql security definer set search_path = '' as $$
begin
  insert into public.inkseal_links (document_id, signer_id, way, token, handed_by)
  values (new.document_id, new.id, 'hand', new.signing_token, auth.uid());
  insert into public.inkseal_links (document_id, signer_id, way) values (new.document_id, new.id, 'mail');
  return null;
end $$;

-- Whose an agreement is: of whoever made it or got it from them, and of who stands in for them. Everyone who edits
-- works on drafts; only these send them, and go on with what was sent.
create or replace function app.is_own_agreement(p_document public.inkseal_documents) returns boolean
language sql stable security definer set search_path = '' as $$
  select coalesce(auth.uid() in (p_document.owner_id, p_document.created_by), false)
    or app.stands_in(coalesce(p_document.owner_id, p_document.created_by), p_document.id)
$$;

create or replace function app.refuse_colleague(p_document public.inkseal_documents) returns void
language plpgsql stable security definer set search_path = '' as $$
begin
  raise exception 'This agreement belongs to %. Only they can do this, or give it to you.', coalesce((
    select coalesce(display_name, email) from public.profiles
    where user_id = coalesce(p_document.owner_id, p_document.created_by)), 'someone who has left')
    using errcode = '42501';
end $$;

create or replace function public.inkseal_require_own(p_document_id uuid) returns void
language plpgsql stable security definer set search_path = '' as $$
declare v_document public.inkseal_documents;
begin
  select * into v_document from public.inkseal_documents
  where id = p_document_id and app.may_send(workspace_id, is_personal);
  if v_document.id is null then
    raise exception 'This agreement doesn’t exist, or is not open to you.' using errcode = 'PT404', detail = 'not_found';
  elsif not app.is_own_agreement(v_document) then
    perform app.refuse_colleague(v_document);
  end if;
end $$;
select app.offer('public.inkseal_require_own(uuid)', 'authenticated');

-- Whether it is out, or goes out by itself, at its time or in its turn among hundreds: from then on it is as its sender left it.
create or replace function app.is_on_its_way(p_document public.inkseal_documents) returns boolean
language sql immutable set search_path = '' as $$
  select p_document.status <> 'draft' or num_nonnulls(p_document.scheduled_send_at, p_document.bulk_job_id) > 0
$$;

-- Signers, fields, watermarks and reminders of a sent agreement, however they are changed.
create or replace function app.guard_sent() returns trigger
language plpgsql security definer set search_path = '' as $$
declare v_document public.inkseal_documents;
begin
  for v_document in
    select * from public.inkseal_documents d where id in (new.document_id, old.document_id) and app.is_on_its_way(d)
  loop
    if not app.is_own_agreement(v_document) then perform app.refuse_colleague(v_document); end if;
  end loop;
  return coalesce(new, old);
end $$;

-- Signing alone says what was signed, and what was sent stands still.
create or replace function app.guard_agreement() returns trigger
language plpgsql security definer set search_path = '' as $$
declare
  v_is_signed boolean;
  v_is_admin boolean;
  v_paper text;
  -- Anyone who edits may file it, and an admin withdraw it or give it to someone else when a colleague is gone.
  v_open text[] := '{folder_id,tags,priority,updated_at}';
begin
  if tg_op = 'INSERT' then
    if new.owner_id <> auth.uid() then
      raise exception 'An agreement begins in the name of whoever makes it.' using errcode = '42501';
    end if;
    if new.status not in ('draft', 'sent', 'pending')
      or num_nonnulls(new.signed_file_url, new.completed_at, new.voided_at, new.sent_at) > 0 then
      raise exception 'An agreement begins as a draft.' using errcode = '42501';
    end if;
    return new;
  end if;
  v_is_signed := exists (
    select from public.inkseal_signers where document_id = old.id and status in ('signed', 'completed'));
  v_is_admin := old.workspace_id = any (app.my_workspaces('admin'));
  if tg_op = 'DELETE' then
    if app.is_held(old) then
      raise exception '“%” is under a legal hold and can’t be deleted.', old.title using errcode = '42501';
    elsif v_is_signed and not v_is_admin then
      raise exception 'Someone has signed this agreement. Only an admin can delete it.' using errcode = '42501';
    elsif app.is_on_its_way(old) and not v_is_admin and not app.is_own_agreement(old) then
      perform app.refuse_colleague(old);
    end if;
    v_paper := app.signed_paper(old);
    if v_paper is not null then
      raise exception '“%” is the signed copy of %, which has no other. Delete that first.', old.title, v_paper
        using errcode = 'PT409', detail = 'signed_paper';
    end if;
    return old;
  end if;
  if (app.is_on_its_way(old) or app.is_on_its_way(new)) and not app.is_own_agreement(old) then
    if v_is_admin and new.status in (old.status, 'voided') then
      v_open := v_open || '{owner_id,status,voided_at}';
    end if;
    if to_jsonb(new) - v_open is distinct from to_jsonb(old) - v_open then perform app.refuse_colleague(old); end if;
  end if;
  if new.document_type <> old.document_type and app.is_held(old) and not app.is_held(new) then
    raise exception '“%” is under a legal hold and keeps its type.', old.title using errcode = '42501';
  end if;
  if new.status = 'voided' and old.status <> 'voided' then new.voided_at := now(); end if;
  if (new.signed_file_url, new.completed_at, new.sent_at, new.workspace_id)
      is distinct from (old.signed_file_url, old.completed_at, old.sent_at, old.workspace_id)
    or new.voided_at is distinct from old.voided_at and new.status is not distinct from old.status
    or new.status <> old.status and not (
      old.status in ('draft', 'sent', 'pending') and new.status in ('sent', 'pending', 'voided')
      or old.status in ('in_progress', 'expired') and new.status = 'voided') then
    raise exception 'Only signing changes how far an agreement is signed.' using errcode = '42501';
  end if;
  if old.status <> 'draft' and (new.file_url, new.file_name, new.page_count)
      is distinct from (old.file_url, old.file_name, old.page_count) then
    raise exception 'This agreement was sent: its file stays as the signers saw it.' using errcode = '42501';
  end if;
  -- More time opens an expired agreement again.
  if old.status = 'expired' and new.status = 'expired' and new.expires_at is distinct from old.expires_at
    and coalesce(new.expires_at > now(), true) then
    new.status := case when v_is_signed then 'in_progress' else 'pending' end;
  end if;
  if v_is_signed and (new.title, new.signing_order) is distinct from (old.title, old.signing_order) then
    raise exception 'Someone has signed this agreement: it stays as it is.' using errcode = '42501';
  end if;
  return new;
end $$;

create or replace function app.tell_owner(p_document public.inkseal_documents, p_type text, p_title text, p_text text default null)
returns void language sql set search_path = '' as $$
  insert into public.inkseal_notifications (workspace_id, user_id, document_id, type, title, description, document_name)
  select p_document.workspace_id, person, p_document.id, p_type, p_title, p_text, p_document.title
  from app.first_here(p_document.workspace_id, p_document.owner_id, p_document.created_by) person where person is not null
$$;

create or replace function app.note_void() returns trigger
language plpgsql security definer set search_path = '' as $$
begin
  perform app.note_agreement(new.id, null, 'voided', '{}', jsonb_build_object('user_id', auth.uid()));
  return null;
end $$;

-- Until when one can sign is part of what was sent. Where it was over already, the signers hear of it.
create or replace function app.note_extension() returns trigger
language plpgsql security definer set search_path = '' as $$
begin
  perform app.note_agreement(new.id, null, 'extended', '{}', jsonb_build_object('user_id', auth.uid(), 'until', new.expires_at));
  if old.status = 'expired' and new.status <> 'expired' then
    perform public.schedule_work('inkseal-extended', jsonb_build_object('document_id', new.id), now(),
      format('%s %s', new.id, new.expires_at));
  end if;
  return null;
end $$;

create or replace function app.schedule_agreement() returns trigger
language plpgsql security definer set search_path = '' as $$
declare v_payload jsonb := jsonb_build_object('document_id', new.id);
begin
  if new.status = 'draft' and new.scheduled_send_at is not null then
    perform public.schedule_work('inkseal-scheduled-send', v_payload, new.scheduled_send_at,
      format('%s %s', new.id, new.scheduled_send_at));
  elsif new.status in ('sent', 'pending', 'in_progress') and new.expires_at is not null then
    perform public.schedule_work('inkseal-expiry', v_payload, new.expires_at,
      format('%s %s', new.id, new.expires_at));
  end if;
  return null;
end $$;

-- Ends an agreement whose time has passed. False when it was extended, signed or closed meanwhile.
create or replace function public.inkseal_expire(p_document_id uuid) returns boolean
language plpgsql security definer set search_path = '' as $$
declare v_document public.inkseal_documents;
begin
  update public.inkseal_documents set status = 'expired'
  where id = p_document_id and status in ('sent', 'pending', 'in_progress') and expires_at <= now()
  returning * into v_document;
  if v_document.id is null then return false; end if;
  perform app.note_agreement(v_document.id, null, 'expired');
  perform app.tell_owner(v_document, 'expired', 'The time to sign has run out');
  return true;
end $$;
select app.offer('public.inkseal_expire(uuid)', 'service_role');

-- Opens an agreement for signing. From now on its file is the one with this digest.
create or replace function public.inkseal_open_agreement(
  p_document_id uuid, p_path text, p_sha256 text, p_file_size bigint, p_pages integer, p_user_id uuid
) returns void language plpgsql security definer set search_path = '' as $$
declare
  v_document public.inkseal_documents;
  v_known text;
begin
  select * into v_document from public.inkseal_documents where id = p_document_id for update;
  if v_document.status in ('completed', 'declined', 'voided') then
    raise exception 'This agreement is closed.' using errcode = 'PT409', detail = 'closed';
  end if;
  if v_document.expires_at <= now() then
    raise exception 'The time to sign is over. Choose a later end first.' using errcode = 'PT422', detail = 'expired';
  end if;
  select sha256 into v_known from public.inkseal_file_digests
  where document_id = p_document_id and kind = 'original' order by created_at desc limit 1;
  if v_document.sent_at is not null and v_known is distinct from p_sha256 then
    raise exception 'The stored file is no longer the one that was sent.' using errcode = 'PT409', detail = 'file_changed';
  end if;
  insert into public.inkseal_file_digests (document_id, kind, path, sha256, file_size)
  values (p_document_id, 'original', p_path, p_sha256, p_file_size) on conflict do nothing;
  if v_document.sent_at is null and not exists (
    select from public.inkseal_audit_trail where document_id = p_document_id and action = 'sent'
  ) then
    perform app.note_agreement(p_document_id, null, 'sent', '{}', jsonb_build_object('user_id', p_user_id));
  end if;
  update public.inkseal_documents set
    status = case when status = 'in_progress' then status
      when exists (select from public.inkseal_signers
        where document_id = p_document_id and status in ('signed', 'completed')) then 'in_progress'
      else 'pending' end,
    sent_at = coalesce(sent_at, now()), scheduled_send_at = null, page_count = p_pages
  where id = p_document_id;
  perform app.schedule_reminders(p_document_id);
end $$;
select app.offer('public.inkseal_open_agreement(uuid,text,text,bigint,integer,uuid)', 'service_role');

-- Who is due for an automatic reminder now.
create or replace function public.inkseal_due_reminders(p_document_id uuid) returns setof uuid
language sql stable security definer set search_path = '' as $$
  select s.id from public.inkseal_current_signers(p_document_id) s
  join public.inkseal_documents d on d.id = s.document_id
  join public.inkseal_reminder_schedules r on r.document_id = d.id
  where d.status in ('pending', 'in_progress') and coalesce(d.expires_at > now(), true)
    and r.is_enabled and not s.reminders_paused and coalesce(s.reminders_snoozed_until <= now(), true)
    and s.reminder_count < r.max_reminders and s.notified_at is not null
    -- The work comes once a day, give or take the minutes that the one before took.
    and (s.notified_at < now() + interval '1 hour' - interval '1 day'
        * case s.reminder_count when 0 then r.first_after_days else r.repeat_every_days end
      or s.notified_at < now() - interval '23 hours'
        and d.expires_at < now() + interval '1 day' * r.before_expiry_days)
$$;
select app.offer('public.inkseal_due_reminders(uuid)', 'service_role');

create or replace function public.inkseal_signing_token(p_signer_id uuid) returns text
language plpgsql security definer set search_path = '' as $$
declare v_signer public.inkseal_signers;
begin
  select s.* into v_signer from public.inkseal_signers s join public.inkseal_documents d on d.id = s.document_id
  where s.id = p_signer_id and auth.uid() in (d.created_by, d.owner_id)
    and app.may_send(d.workspace_id, d.is_personal);
  if v_signer.id is null then
    raise exception 'Only the sender can hand over this link.' using errcode = '42501';
  end if;
  update public.inkseal_links set handed_by = auth.uid() where signer_id = v_signer.id and way = 'hand';
  perform app.note_agreement(v_signer.document_id, v_signer.id, 'link_copied', '{}',
    jsonb_build_object('user_id', auth.uid()));
  return v_signer.signing_token;
end $$;
select app.offer('public.inkseal_signing_token(uuid)', 'authenticated');

-- An agreement with its signers, their fields and the first line of its history, all or nothing. Each
-- signer brings a list "fields". Answers the new ids and the signers' tokens, in the order given.
create or replace function app.write_envelope(p_document jsonb, p_signers jsonb, p_event jsonb default '{}')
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
  if coalesce(v_document.status, 'draft') not in ('draft', 'sent', 'pending') then
    raise exception 'An agreement begins as a draft.' using errcode = '42501';
  end if;
  insert into public.inkseal_documents (
    workspace_id, title, description, status, document_type, priority, file_url, file_name, file_size,
    page_count, template_id, folder_id, bulk_job_id, expires_at, scheduled_send_at, message, signing_order,
    tags, custom_fields, is_personal)
  values (
    v_document.workspace_id, v_document.title, v_document.description, coalesce(v_document.status, 'draft'),
    coalesce(v_document.document_type, 'contract'), coalesce(v_document.priority, 'medium'),
    v_document.file_url, v_document.file_name, v_document.file_size, v_document.page_count,
    v_document.template_id, v_document.folder_id, v_document.bulk_job_id, v_document.expires_at,
    v_document.scheduled_send_at, v_document.message, coalesce(v_document.signing_order, 'parallel'),
    coalesce(v_document.tags, '{}'), v_document.custom_fields, coalesce(v_document.is_personal, false))
  returning * into v_document;

  for v_signer, v_position in select value, ordinality - 1 from jsonb_array_elements(p_signers) with ordinality loop
    insert into public.inkseal_signers (document_id, name, email, role, auth_method, order_position)
    values (v_document.id, trim(v_signer ->> 'name'), lower(trim(coalesce(v_signer ->> 'email', ''))),
      coalesce(v_signer ->> 'role', 'signer'), coalesce(v_signer ->> 'auth_method', 'email'),
      coalesce((v_signer ->> 'order_position')::integer, v_position))
    returning * into v_added;
    insert into public.inkseal_fields (document_id, signer_id, field_type, page_number, x, y, width, height,
      required, label, placeholder, default_value, is_open, options, font_size, font_family)
    select v_document.id, v_added.id, f.field_type, coalesce(f.page_number, 1), coalesce(f.x, 100),
      coalesce(f.y, 100), coalesce(f.width, 200), coalesce(f.height, 40), coalesce(f.required, true), f.label,
      f.placeholder, f.default_value, coalesce(f.is_open, false), coalesce(f.options, '{}'), coalesce(f.font_size, 12), f.font_family
    from jsonb_to_recordset(app.list(v_signer -> 'fields')) as f (
      field_type text, page_number integer, x numeric, y numeric, width numeric, height numeric, required boolean,
      label text, placeholder text, default_value text, is_open boolean, options text[], font_size numeric, font_family text);
    v_signers := v_signers || jsonb_build_object(
      'id', v_added.id, 'email', v_added.email, 'signing_token', v_added.signing_token);
  end loop;

  -- One that other apps make is sent at once, and its history begins with that.
  if v_document.status <> 'draft' then perform app.tell_of_agreement(v_document, 'created'); end if;
  insert into public.inkseal_audit_trail (document_id, action, metadata)
  values (v_document.id, case v_document.status when 'draft' then 'created' else 'sent' end, p_event);
  return jsonb_build_object('id', v_document.id, 'signers', v_signers);
end $$;
select app.offer('app.write_envelope(jsonb,jsonb,jsonb)', 'service_role');

-- How many agreements there are, by what they wait for, by folder and by tag.
create or replace function public.inkseal_agreement_totals(p_workspace_id uuid) returns jsonb
language sql stable set search_path = '' as $$
  with own as materialized (
    select id, status, folder_id, tags, expires_at, completed_at
    from public.inkseal_documents where workspace_id = p_workspace_id)
  select jsonb_build_object(
    'all', count(*),
    'waiting', count(*) filter (where status in ('sent', 'pending', 'in_progress')),
    'overdue', count(*) filter (where status in ('pending', 'in_progress') and expires_at < now()),
    'draft', count(*) filter (where status = 'draft'),
    'completed', count(*) filter (where status = 'completed'),
    'closed', count(*) filter (where status in ('declined', 'expired', 'voided')),
    'lately', count(*) filter (where completed_at > now() - interval '30 days'),
    'mine', (select count(distinct document_id) from app.inkseal_waiting
      where workspace_id = p_workspace_id and email = (select app.my_email())),
    'folders', coalesce((select jsonb_object_agg(folder_id, n) from (
      select folder_id, count(*) as n from own where folder_id is not null group by folder_id) f), '{}'),
    'tags', coalesce((select jsonb_object_agg(tag, n) from (
      select tag, count(*) as n from own, unnest(tags) tag group by tag) t), '{}'))
  from own
$$;
select app.offer('public.inkseal_agreement_totals(uuid)', 'authenticated');

-- For whom agreements wait, whoever holds up the most first.
create or replace function public.inkseal_waiting_people(p_workspace_id uuid, p_limit integer default 8)
returns table (name text, email text, agreements integer, overdue integer, since timestamptz, only_document uuid, title text)
language sql stable set search_path = '' as $$
  select min(w.name), w.email, count(distinct w.document_id)::integer,
    count(distinct w.document_id) filter (where w.expires_at < now())::integer, min(w.since),
    case when count(distinct w.document_id) = 1 then min(w.document_id::text)::uuid end, min(d.title)
  from app.inkseal_waiting w join public.inkseal_documents d on d.id = w.document_id
  where w.workspace_id = p_workspace_id
  -- Signers without an address yet are told apart by their names.
  group by w.email, case when w.email = '' then w.name end
  order by 3 desc, 5, 2 limit least(p_limit, 100)
$$;
select app.offer('public.inkseal_waiting_people(uuid,integer)', 'authenticated');

-- Moves agreements into a folder, or out of every one with null, and answers how many changed.
create or replace function public.inkseal_file_agreements(p_ids uuid[], p_folder_id uuid) returns integer
language plpgsql set search_path = '' as $$
declare v_found integer;
begin
  update public.inkseal_documents set folder_id = p_folder_id where id = any (p_ids);
  get diagnostics v_found = row_count;
  return v_found;
end $$;
select app.offer('public.inkseal_file_agreements(uuid[],uuid)', 'authenticated');

create or replace function app.tell_member(
  p_document public.inkseal_documents, p_user_id uuid, p_type text, p_title text, p_text text default null
) returns void language sql set search_path = '' as $$
  insert into public.inkseal_notifications (workspace_id, user_id, document_id, type, title, description, document_name)
  select p_document.workspace_id, m.user_id, p_document.id, p_type, p_title, p_text, p_document.title
  from public.workspace_members m
  where m.workspace_id = p_document.workspace_id and m.user_id = p_user_id and app.role_rank(m.role) >= 2
$$;

-- Whoever an agreement is given to learns of it, and so do those who talk about it.
create or replace function app.tell_of_owner() returns trigger
language plpgsql security definer set search_path = '' as $$
begin
  if new.owner_id is distinct from auth.uid() then
    perform app.tell_member(new, new.owner_id, 'assigned', 'This agreement is now yours');
  end if;
  if new.status <> 'draft' then
    perform app.note_agreement(new.id, null, 'handed_over', '{}', jsonb_build_object('user_id', auth.uid(),
      'to', (select coalesce(display_name, email) from public.profiles where user_id = new.owner_id)));
  end if;
  return null;
end $$;

create or replace function app.tell_of_comment() returns trigger
language plpgsql security definer set search_path = '' as $$
begin
  perform app.tell_member(d, u.id, 'comment',
    coalesce((select coalesce(display_name, email) from public.profiles where user_id = new.author_id), 'Someone') || ' has commented',
    left(new.content, 300))
  from public.inkseal_documents d, lateral (
    select coalesce(d.owner_id, d.created_by) as id
    union select author_id from public.inkseal_comments
      where document_id = d.id and new.parent_id in (id, parent_id)) u
  where d.id = new.document_id and u.id is distinct from new.author_id;
  return null;
end $$;

-- When an agreement came to its end; null while it is still on its way. Those are left alone.
create or replace function app.ended_at(p_document public.inkseal_documents) returns timestamptz
language sql stable set search_path = '' as $$
  select case p_document.status
    when 'completed' then coalesce(p_document.completed_at, p_document.updated_at)
    when 'voided' then coalesce(p_document.voided_at, p_document.updated_at)
    when 'expired' then coalesce(p_document.expires_at, p_document.updated_at)
    when 'declined' then coalesce(
      (select max(declined_at) from public.inkseal_signers where document_id = p_document.id), p_document.updated_at) end
$$;

-- How much each member has sent, counted in the database: a workspace may have thousands of agreements.
create or replace function public.inkseal_team_counts(p_workspace_id uuid)
returns table (user_id uuid, documents_sent bigint, documents_completed bigint)
language sql stable set search_path = '' as $$
  select owner_id, count(*), count(*) filter (where status = 'completed')
  from public.inkseal_documents where workspace_id = p_workspace_id and owner_id is not null group by owner_id
$$;
select app.offer('public.inkseal_team_counts(uuid)', 'authenticated');

-- Counts what happened in a period: an agreement that was made in May and signed in June counts as made in the one
-- and as completed in the other. How signers fared is told of those whose agreements were sent in it. For those who
-- may read the agreements; they are counted without asking for each of them.
create or replace function public.inkseal_figures(p_workspace_id uuid, p_from timestamptz, p_to timestamptz) returns jsonb
language sql stable security definer set search_path = '' as $$
  with documents as materialized (
    select d.*, app.ended_at(d) as ended_at,
      d.created_at >= p_from and d.created_at < p_to as is_made,
      coalesce(d.sent_at >= p_from and d.sent_at < p_to, false) as is_sent
    from public.inkseal_documents d
    where workspace_id = p_workspace_id and (auth.role() = 'service_role' or workspace_id = any (app.my_agreement_workspaces()))
  ), counted as (
    select * from documents where case
      when status = 'draft' then is_made
      when ended_at is not null then ended_at >= p_from and ended_at < p_to
      else case when sent_at is null then is_made else is_sent end end
  ), completed as (
    select * from counted where status = 'completed'
  ), signers as materialized (
    select s.id, s.name, lower(trim(s.email)) as email, s.viewed_at, s.signed_at, s.document_id, d.is_personal,
      s.status in ('signed', 'completed') as is_done,
      num_nonnulls(s.viewed_at, s.consented_at, s.signed_at, s.declined_at) > 0 as has_opened,
      num_nonnulls(s.consented_at, s.signed_at) > 0 as has_agreed,
      -- In sequence, people wait for those before them: their own time begins with their letter.
      coalesce(s.asked_at, d.sent_at) as asked_at, d.is_sent,
      d.signing_order is distinct from 'sequential' or s.asked_at is not null or s.order_position <= coalesce(
        min(s.order_position) filter (where s.status not in ('signed', 'completed')) over (partition by s.document_id),
        s.order_position) as was_asked,
      coalesce(s.signed_at >= p_from and s.signed_at < p_to, false) as has_signed_now
    from public.inkseal_signers s join documents d on d.id = s.document_id
    where s.role <> 'cc' and d.status <> 'draft'
  ), people as (
    select email, min(name) as name, count(distinct document_id) as agreements, count(*) filter (where has_signed_now) as signed
    from signers where email <> '' and (is_sent or has_signed_now)
      -- A report goes out to whoever gets it, and who was made an offer is nobody else's business.
      and not (is_personal and (auth.role() = 'service_role' or document_id = any ((select app.my_closed_agreements())::uuid[]))) group by email
  ), events as materialized (
    select e.action, e.metadata, e.geolocation #>> '{}' as place
    from public.inkseal_audit_trail e join documents d on d.id = e.document_id
    where e.created_at >= p_from and e.created_at < p_to
  )
  select jsonb_build_object(
    'made', (select count(*) from documents where is_made),
    'sent', (select count(*) from documents where is_sent),
    'sent_completed', (select count(*) from documents where is_sent and status = 'completed'),
    'statuses', (select coalesce(jsonb_object_agg(status, count), '{}') from (
      select status, count(*) from counted group by status) t),
    'types', (select coalesce(jsonb_object_agg(document_type, count), '{}') from (
      select coalesce(nullif(document_type, ''), 'other') as document_type, count(*) from documents where is_made group by 1) t),
    'signed_pdfs', (select count(*) from completed where signed_file_url is not null),
    'turnaround_days', (select avg(extract(epoch from completed_at - created_at)) / 86400 from completed),
    'signers', (select jsonb_build_object(
      'asked', count(*) filter (where was_asked), 'opened', count(*) filter (where has_opened), 'agreed', count(*) filter (where has_agreed),
      'signed', count(*) filter (where is_done),
      'reminders', (select count(*) from events where action = 'reminder_sent')) from signers where is_sent),
    'people', (select count(*) from people),
    'repeat_people', (select count(*) from people where agreements > 1),
    'top_people', (select coalesce(jsonb_agg(to_jsonb(t)), '[]') from (
      select name, email, agreements, signed from people order by signed desc, agreements desc, email limit 10) t),
    -- Where the time goes, in days: being prepared, waiting to be opened, waiting for the signature.
    'steps', jsonb_build_object(
      'prepare', (select avg(extract(epoch from sent_at - created_at)) / 86400 from documents where is_sent),
      'open', (select avg(extract(epoch from greatest(viewed_at - asked_at, interval '0'))) / 86400 from signers
        where viewed_at >= p_from and viewed_at < p_to),
      'sign', (select avg(extract(epoch from signed_at - coalesce(viewed_at, asked_at))) / 86400 from signers
        where has_signed_now)),
    'first_action_days', (select avg(extract(epoch from greatest(first - sent_at, interval '0'))) / 86400 from (
      select d.sent_at, min(coalesce(s.viewed_at, s.signed_at)) as first
      from documents d join signers s on s.document_id = d.id where d.is_sent group by d.id, d.sent_at) t
      where first is not null),
    'response_hours', (select coalesce(jsonb_object_agg(bucket, count), '{}') from (
      select width_bucket(extract(epoch from signed_at - asked_at) / 3600, array[0, 1, 24, 72, 168]::numeric[]) as bucket, count(*)
      from signers where has_signed_now and asked_at is not null group by 1) t),
    'events', (select count(*) from events),
    'actions', (select coalesce(jsonb_object_agg(action, count), '{}') from (
      select action, count(*) from events group by action) t),
    'identity_checks', (select count(*) from events where action in ('signed', 'signed_in_person')
      and jsonb_array_length(app.list(metadata #> '{identity,codes}')) > 0),
    'places', (select coalesce(jsonb_object_agg(place, count), '{}') from (
      select coalesce(nullif(place, ''), 'Unknown') as place, count(*) from events group by 1) t))
$$;
select app.offer('public.inkseal_figures(uuid,timestamp with time zone,timestamp with time zone)', 'authenticated');

-- The owner hands over signing links, so nobody makes themselves the owner of a colleague's agreement.
create or replace function app.guard_owner() returns trigger
language plpgsql security definer set search_path = '' as $$
begin
  if coalesce(auth.uid() in (old.owner_id, old.created_by), false)
    or old.workspace_id = any (app.my_workspaces('admin')) then return new; end if;
  raise exception 'Only its owner or an admin can give this agreement to someone else.' using errcode = '42501';
end $$;

-- What the sender can still change while a signer reads, as one short text.
create or replace function app.shown_form(p_document_id uuid, p_signer_id uuid) returns text
language sql stable set search_path = '' as $$
  select md5(concat_ws('|',
    (select title from public.inkseal_documents where id = p_document_id),
    (select string_agg((to_jsonb(f) - array['value', 'filled_at', 'updated_at'])::text, ',' order by id)
      from public.inkseal_fields f where document_id = p_document_id and signer_id = p_signer_id),
    (select string_agg(to_jsonb(w)::text, ',' order by id)
      from public.inkseal_watermarks w where document_id = p_document_id and enabled)))
$$;

-- How many agreements stand where, by status, and as "overdue" those whose time has passed.
create or replace function public.inkseal_status_counts(p_workspace_id uuid) returns jsonb
language sql stable set search_path = '' as $$
  select coalesce(jsonb_object_agg(status, n), '{}') || jsonb_strip_nulls(jsonb_build_object('overdue', sum(late)))
  from (
    select status, count(*) as n, count(*) filter (
      where status in ('pending', 'in_progress') and expires_at < now()) as late
    from public.inkseal_documents where workspace_id = p_workspace_id group by status
  ) found
$$;
select app.offer('public.inkseal_status_counts(uuid)', 'authenticated');

create or replace function app.own_file() returns trigger language plpgsql set search_path = '' as $$
begin
  if not app.is_own_agreement_file(new.workspace_id, new.file_url) then
    raise exception 'This file belongs to another workspace.' using errcode = '42501';
  end if;
  return new;
end $$;

create or replace function public.inkseal_retain(p_policy_id uuid, p_document_id uuid) returns void
language plpgsql security definer set search_path = '' as $$
declare
  v_policy public.inkseal_retention_policies;
  v_document public.inkseal_documents;
  v_files text[] := '{}';
begin
  select * into v_policy from public.inkseal_retention_policies where id = p_policy_id and is_active for share;
  select * into v_document from public.inkseal_documents where id = p_document_id for update;
  if v_policy.id is null or not exists (
    select from app.retention_reach(v_policy, p_document_id) r where r.held_by is null) then return; end if;

  if v_policy.action = 'archive' then
    perform public.inkseal_archive(p_document_id);
  else
    select coalesce(array_agg(distinct path), '{}') into v_files from (
      select path from public.inkseal_file_digests where document_id = p_document_id
      union select split_part(split_part(file, '/inkseal-documents/', 2), '?', 1)
        from unnest(array[v_document.file_url, v_document.signed_file_url] || array(
          select file_url from public.inkseal_document_versions where document_id = p_document_id)) file) f
    -- Others may have been made from the same file.
    where path <> '' and not exists (
      select from public.inkseal_documents o where o.id <> p_document_id and o.workspace_id = v_document.workspace_id
        and (strpos(o.file_url, path) > 0 or strpos(o.signed_file_url, path) > 0))
      and not exists (select from public.inkseal_templates t
        where t.workspace_id = v_document.workspace_id and strpos(t.file_url, path) > 0)
      and path like v_document.workspace_id || '/%';
    if v_policy.action = 'delete' then
      delete from public.inkseal_documents where id = p_document_id;
    else
      update public.inkseal_signers set name = 'Signer ' || (order_position + 1), email = '', decline_reason = null,
        mail_error = null, stands_in_for = null
      where document_id = p_document_id;
      -- What ran by itself wrote to people, too, and keeps whom.
      update public.inkseal_workflow_step_results set output = null, error = null
      where run_id in (select id from public.inkseal_workflow_runs where document_id = p_document_id);
      update public.inkseal_workflow_runs set steps = '[]' where document_id = p_document_id and status <> 'running';
      update public.webhook_deliveries set payload = jsonb_build_object('agreement', jsonb_build_object('id', p_document_id)), error = null
      where app = 'inkseal' and workspace_id = v_document.workspace_id and payload #>> '{agreement,id}' = p_document_id::text;
      update public.due_work set payload = payload - '{email,signer}'::text[], last_error = null
      where payload ->> 'document_id' = p_document_id::text and status in ('done', 'failed');
      update public.inkseal_fields set value = null, default_value = null where document_id = p_document_id;
      delete from public.inkseal_signatures where document_id = p_document_id;
      delete from public.inkseal_signer_events where document_id = p_document_id;
      delete from public.inkseal_comments where document_id = p_document_id;
      delete from public.inkseal_annotations where document_id = p_document_id;
      delete from public.inkseal_document_versions where document_id = p_document_id;
      delete from public.inkseal_notifications where document_id = p_document_id;
      delete from public.inkseal_in_person_sessions where document_id = p_document_id;
      delete from public.inkseal_links where document_id = p_document_id;
      update public.inkseal_audit_trail set ip_address = null, user_agent = null, geolocation = null, metadata = '{}'
      where document_id = p_document_id;
      update public.inkseal_bulk_recipients set name = '', email = '', custom_fields = '{}' where document_id = p_document_id;
      update public.inkseal_documents set title = 'Anonymized agreement', description = null, message = null,
        file_url = null, signed_file_url = null, file_name = null, custom_fields = null where id = p_document_id;
    end if;
  end if;
  insert into public.inkseal_retention_events (workspace_id, policy_id, document_id, is_personal, document_title, outcome)
  values (v_policy.workspace_id, p_policy_id, p_document_id, v_document.is_personal,
    case when v_policy.action = 'anonymize' then 'Anonymized agreement' else v_document.title end,
    case v_policy.action when 'archive' then 'archived' when 'delete' then 'deleted' else 'anonymized' end)
  on conflict do nothing;
  if v_files <> '{}' then
    perform public.schedule_work('inkseal-remove-files', jsonb_build_object('paths', v_files));
  end if;
end $$;
select app.offer('public.inkseal_retain(uuid,uuid)', 'service_role');

-- The document is linked before its agreement goes out, and follows it from then on: a window that closes in
-- between leaves no agreement that its document doesn't know.
create or replace function app.follow_agreement() returns trigger
language plpgsql security definer set search_path = '' as $$
declare
  v_agreement constant public.inkseal_documents := coalesce(new, old);
  -- Nothing where it was withdrawn, deleted or too late: then the document is as far as its approvals again.
  v_status constant text := case tg_op when 'UPDATE' then app.status_by_agreement(new.status) end;
  v_document record;
begin
  for v_document in
    select id, status, coalesce(v_status, app.approved_status(id, content_revision), 'draft') as now
    from public.scrivana_documents
    where agreement_id = v_agreement.id and case when v_status is null then status = 'sent' else status <> v_status end
      and exists (select from public.workspaces where id = v_agreement.workspace_id) for update
  loop
    update public.scrivana_documents set status = v_document.now where id = v_document.id;
    if v_document.now in ('completed', 'declined') then
      perform app.log_document(v_document.id, case v_document.now when 'completed' then 'signed_by_all' else 'signature_declined' end);
    else
      perform app.log_document(v_document.id, 'status_changed',
        jsonb_build_object('from', v_document.status, 'to', v_document.now), coalesce(auth.uid(), v_agreement.created_by));
    end if;
  end loop;
  return v_agreement;
end $$;
