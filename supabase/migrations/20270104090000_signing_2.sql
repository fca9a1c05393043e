alter table public.inkseal_fields
  -- The signer may change what the sender has filled in.
  add column is_open boolean not null default false;
-- What is out already stays as its signers were shown it.
update public.inkseal_fields set is_open = true
where default_value is not null and document_id in (select id from public.inkseal_documents where status <> 'draft');

-- Functions, written by `npm run migration`. Their current text stands in supabase/schemas/.
set check_function_bodies = off;
drop function inkseal_add_signed_file(uuid,text,text,text,bigint);

create or replace function app.signed_digest(p_signer_id uuid) returns text
language sql stable set search_path = '' as $$
  select app.lines_hash(
    (select jsonb_agg(jsonb_build_array(id, value) order by id) from public.inkseal_fields where signer_id = p_signer_id)::text,
    (select string_agg(picture, ' ' order by created_at) from public.inkseal_signatures where signer_id = p_signer_id))
$$;

create or replace function public.inkseal_require_unchanged(p_document_id uuid) returns void
language plpgsql stable security definer set search_path = '' as $$
declare v_names text;
begin
  select string_agg(s.name, ', ') into v_names
  from public.inkseal_audit_trail e
  join public.inkseal_signers s on s.id = e.signer_id
  left join public.inkseal_audit_seals l on l.entry_id = e.id
  where e.document_id = p_document_id and e.action in ('signed', 'signed_in_person') and e.metadata ? 'signed_sha256'
    and (e.metadata ->> 'signed_sha256' <> app.signed_digest(s.id)
      or l.details_hash is distinct from app.lines_hash(e.ip_address, e.user_agent, e.geolocation::text, e.metadata::text));
  if v_names is not null then
    raise exception 'What % has signed was changed afterwards, so no signed file is made of it. The file that was made at first still counts.', v_names
      using errcode = 'PT409', detail = 'changed_after_signing';
  end if;
end $$;

select app.offer('public.inkseal_require_unchanged(uuid)', 'service_role');

create or replace function public.inkseal_add_signed_file(
  p_document_id uuid, p_url text, p_path text, p_sha256 text, p_file_size bigint, p_user_id uuid default null
) returns void language plpgsql security definer set search_path = '' as $$
begin
  if exists (select from public.inkseal_file_digests where document_id = p_document_id and kind = 'signed') then
    perform app.note_agreement(p_document_id, null, 'sealed_again', '{}',
      jsonb_strip_nulls(jsonb_build_object('user_id', p_user_id, 'sha256', p_sha256)));
  end if;
  insert into public.inkseal_file_digests (document_id, kind, path, sha256, file_size)
  values (p_document_id, 'signed', p_path, p_sha256, p_file_size);
  update public.inkseal_documents set signed_file_url = p_url where id = p_document_id;
end $$;

select app.offer('public.inkseal_add_signed_file(uuid,text,text,text,bigint,uuid)', 'service_role');

create or replace function app.guard_agreement() returns trigger
language plpgsql security definer set search_path = '' as $$
declare
  v_is_signed boolean;
  v_is_admin boolean;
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
    elsif old.status <> 'draft' and not v_is_admin and not app.is_own_agreement(old) then
      perform app.refuse_colleague(old);
    end if;
    return old;
  end if;
  if (old.status <> 'draft' or new.status <> 'draft' or new.scheduled_send_at is distinct from old.scheduled_send_at)
    and not app.is_own_agreement(old) then
    if v_is_admin and new.status in (old.status, 'voided') then
      v_open := v_open || '{owner_id,status,voided_at}';
    end if;
    if to_jsonb(new) - v_open is distinct from to_jsonb(old) - v_open then perform app.refuse_colleague(old); end if;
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
    tags, custom_fields)
  values (
    v_document.workspace_id, v_document.title, v_document.description, coalesce(v_document.status, 'draft'),
    coalesce(v_document.document_type, 'contract'), coalesce(v_document.priority, 'medium'),
    v_document.file_url, v_document.file_name, v_document.file_size, v_document.page_count,
    v_document.template_id, v_document.folder_id, v_document.bulk_job_id, v_document.expires_at,
    v_document.scheduled_send_at, v_document.message, coalesce(v_document.signing_order, 'parallel'),
    coalesce(v_document.tags, '{}'), v_document.custom_fields)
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

  insert into public.inkseal_audit_trail (document_id, action, metadata)
  values (v_document.id, case v_document.status when 'draft' then 'created' else 'sent' end, p_event);
  return jsonb_build_object('id', v_document.id, 'signers', v_signers);
end $$;

select app.offer('app.write_envelope(jsonb,jsonb,jsonb)', 'service_role');

create or replace function app.is_fixed(p_field public.inkseal_fields) returns boolean
language sql immutable set search_path = '' as $$
  select coalesce(trim(p_field.default_value) <> '' and not p_field.is_open
    and p_field.field_type not in ('signature', 'initials', 'date_signed')
    and (p_field.field_type, p_field.default_value) <> ('checkbox', 'false'), false)
$$;

create or replace function app.enter_ceremony(
  p_entry jsonb, out signer public.inkseal_signers, out document public.inkseal_documents,
  out proof jsonb, out missing text[]
) language plpgsql security definer set search_path = '' as $$
declare
  v_link jsonb;
  v_session public.inkseal_in_person_sessions;
  v_can_mail boolean := coalesce((p_entry ->> 'can_mail')::boolean, false);
  v_signer_id uuid;
begin
  missing := '{}';
  if p_entry ? 'token' then
    v_link := public.find_outside_link('sign', p_entry ->> 'token');
    v_signer_id := (v_link ->> 'signer_id')::uuid;
    proof := jsonb_build_object('way', v_link -> 'way', 'is_mailed', (
      select notified_at is not null from public.inkseal_signers where id = v_signer_id));
    if v_link ->> 'way' = 'hand' then
      proof := proof || jsonb_build_object('handed_by', (
        select coalesce(display_name, email) from public.profiles where user_id = (v_link ->> 'handed_by')::uuid));
    end if;
  elsif p_entry ? 'in_person' then
    select * into v_session from public.inkseal_in_person_sessions
    where id = (p_entry ->> 'in_person')::uuid and status = 'active'
      -- The device is that of whoever began the session.
      and initiated_by = (p_entry ->> 'user_id')::uuid;
    v_signer_id := (v_session.signers -> v_session.current_signer_index ->> 'id')::uuid;
    proof := jsonb_build_object('way', 'in_person', 'handed_by', (
      select coalesce(display_name, email) from public.profiles where user_id = (p_entry ->> 'user_id')::uuid));
  else
    -- Without a mail server nobody's address is confirmed, so only members come in then, and the
    -- certificate says so.
    select s.id, jsonb_build_object('way', 'account', 'is_confirmed', u.email_confirmed_at > u.created_at + interval '1 second')
    into v_signer_id, proof
    from public.inkseal_signers s
    join public.inkseal_documents d on d.id = s.document_id
    join auth.users u on lower(u.email) = lower(trim(s.email))
    where s.document_id = (p_entry ->> 'document_id')::uuid and u.id = (p_entry ->> 'user_id')::uuid
      and (u.email_confirmed_at > u.created_at + interval '1 second' or exists (
        select from public.workspace_members m where m.workspace_id = d.workspace_id and m.user_id = u.id))
    order by s.status <> 'pending', s.order_position limit 1;
  end if;
  select * into signer from public.inkseal_signers where id = v_signer_id;
  if signer.id is null then
    raise exception '%', case when p_entry ? 'token' then 'This link doesn’t work. Ask whoever sent it for a new one.'
      when p_entry ? 'in_person' then 'This session has ended.'
      else 'You are not among the signers of this agreement.' end using errcode = 'PT404', detail = 'not_found';
  end if;
  select * into document from public.inkseal_documents where id = signer.document_id;

  -- The codes that the sender asks for hold whichever way someone comes in. Only a confirmed account has shown
  -- already whose mailbox it is.
  if signer.auth_method = 'email_code' and proof -> 'is_confirmed' is distinct from 'true'
    or v_link ->> 'way' = 'hand' and v_can_mail then
    missing := missing || 'email_code'::text;
  end if;
  if signer.auth_method = 'access_code' then missing := missing || 'access_code'::text; end if;
  if exists (
    select from public.outside_sessions s join public.inkseal_links l on l.id = s.link_id
    where s.digest = p_entry ->> 'session' and s.expires_at > now() and l.signer_id = signer.id
      and (not p_entry ? 'token' or l.id = (v_link ->> 'id')::uuid)
  ) then
    proof := proof || jsonb_build_object('codes', missing);
    missing := '{}';
  end if;
end $$;

create or replace function app.changes_in_words(p_document_id uuid, p_signer_id uuid default null) returns text
language sql stable set search_path = '' as $$
  select string_agg(format('%s changed “%s” from “%s” to “%s”.', e.metadata ->> 'signer_name', c ->> 'label', c ->> 'from',
    coalesce(c ->> 'to', 'nothing')), ' ' order by e.created_at)
  from public.inkseal_audit_trail e, jsonb_array_elements(app.list(e.metadata -> 'changes')) c
  where e.document_id = p_document_id and e.signer_id = coalesce(p_signer_id, e.signer_id)
$$;

create or replace function public.inkseal_sign(p_entry jsonb, p_values jsonb, p_signature text) returns jsonb
language plpgsql security definer set search_path = '' as $$
declare
  v record;
  v_signer public.inkseal_signers;
  v_document public.inkseal_documents;
  v_field public.inkseal_fields;
  v_value text;
  v_changes jsonb := '[]';
  v_in_person boolean := p_entry ? 'in_person';
  v_is_last boolean;
begin
  select * into v from app.act_in_ceremony(p_entry);
  v_signer := v.signer;
  v_document := v.document;
  if p_entry ->> 'form' <> app.shown_form(v_document.id, v_signer.id) or exists (
    select from public.inkseal_fields f where signer_id = v_signer.id and app.is_fixed(f) and not p_values ? f.id::text
  ) then
    raise exception 'The sender has changed this agreement meanwhile. Open your link again and look at it once more.'
      using errcode = 'PT409', detail = 'changed';
  end if;
  if v_signer.consented_at is null then
    raise exception 'Agree to sign electronically first.' using errcode = 'PT409', detail = 'no_consent';
  end if;
  if exists (
    select from jsonb_object_keys(p_values) k
    where not exists (select from public.inkseal_fields where id::text = k and signer_id = v_signer.id)
  ) then
    raise exception 'This field is not yours to fill.' using errcode = 'PT403', detail = 'wrong_field';
  end if;
  if coalesce(p_signature, '') !~ '^data:image/(png|jpeg);base64,[A-Za-z0-9+/=]+$' or length(p_signature) > 700000 then
    raise exception 'Your signature is missing.' using errcode = 'PT422', detail = 'no_signature';
  end if;

  for v_field in
    select * from public.inkseal_fields where document_id = v_document.id and signer_id = v_signer.id
    order by page_number, y, x, id
  loop
    v_value := case when app.is_fixed(v_field) then v_field.default_value
      else app.checked_value(v_field, p_values ->> v_field.id::text, p_entry ->> 'day') end;
    if v_value is null and v_field.required then
      raise exception '"%" on page % is still empty.', coalesce(nullif(v_field.label, ''), v_field.field_type), v_field.page_number
        using errcode = 'PT422', detail = 'missing_field';
    end if;
    update public.inkseal_fields set value = v_value, filled_at = case when v_value is not null then now() end
    where id = v_field.id;
    if trim(v_field.default_value) not in ('', 'false') and v_value is distinct from v_field.default_value
      and v_field.field_type not in ('signature', 'initials', 'date_signed') then
      v_changes := v_changes || jsonb_build_object('label', coalesce(nullif(v_field.label, ''), v_field.field_type),
        'from', v_field.default_value, 'to', v_value);
    end if;
    if v_value is not null then
      insert into public.inkseal_signer_events (document_id, signer_id, event_type, ip_address, metadata)
      values (v_document.id, v_signer.id, 'field_filled', p_entry ->> 'ip',
        jsonb_build_object('field_label', coalesce(nullif(v_field.label, ''), v_field.field_type)));
    end if;
  end loop;

  if p_entry ? 'seconds' then
    insert into public.inkseal_signer_events (document_id, signer_id, event_type, ip_address, metadata)
    values (v_document.id, v_signer.id, 'time_on_page', p_entry ->> 'ip', jsonb_build_object('seconds', p_entry -> 'seconds'));
  end if;
  insert into public.inkseal_signatures (signer_id, document_id, picture) values (v_signer.id, v_document.id, p_signature);
  update public.inkseal_signers set status = case when v_in_person then 'completed' else 'signed' end, signed_at = now()
  where id = v_signer.id;
  perform app.note_agreement(v_document.id, v_signer.id, case when v_in_person then 'signed_in_person' else 'signed' end,
    p_entry, jsonb_build_object('signer_name', v_signer.name, 'email', v_signer.email, 'identity', v.proof,
      'signed_sha256', app.signed_digest(v_signer.id)) || case when v_changes <> '[]' then jsonb_build_object('changes', v_changes) else '{}' end);

  v_is_last := not exists (
    select from public.inkseal_signers where document_id = v_document.id and role <> 'cc'
      and status not in ('signed', 'completed'));
  update public.inkseal_documents set status = case when v_is_last then 'completed' else 'in_progress' end,
    completed_at = case when v_is_last then now() end
  where id = v_document.id;
  if v_in_person then perform app.advance_session((p_entry ->> 'in_person')::uuid); end if;

  if v_is_last then
    perform app.note_agreement(v_document.id, null, case when v_in_person then 'completed_in_person' else 'completed' end,
      '{}', jsonb_build_object('total_signers', (
        select count(*) from public.inkseal_signers where document_id = v_document.id and role <> 'cc')));
    perform app.tell_owner(v_document, 'completed', 'Everyone has signed', app.changes_in_words(v_document.id));
    perform public.schedule_work('inkseal-seal', jsonb_build_object('document_id', v_document.id), now(), v_document.id::text);
  else
    perform app.tell_owner(v_document, 'signed', v_signer.name || ' has signed', app.changes_in_words(v_document.id, v_signer.id));
    if v_document.signing_order = 'sequential' then
      perform public.schedule_work('inkseal-next-signer', jsonb_build_object('document_id', v_document.id), now(),
        v_signer.id::text);
    end if;
  end if;
  return jsonb_build_object('is_completed', v_is_last);
end $$;

select app.offer('public.inkseal_sign(jsonb,jsonb,text)', 'service_role');
set check_function_bodies = on;
-- End of the functions.

create trigger note_extension after update of expires_at on public.inkseal_documents
  for each row when (current_user = 'authenticated' and old.status <> 'draft' and new.expires_at is distinct from old.expires_at)
  execute function app.note_extension();
