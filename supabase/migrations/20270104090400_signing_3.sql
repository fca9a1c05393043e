alter table public.inkseal_signers
  -- When the link was first mailed; `notified_at` also follows the reminders.
  add column asked_at timestamptz;
grant select (asked_at) on public.inkseal_signers to authenticated;
update public.inkseal_signers s set asked_at = coalesce((
  select min(created_at) from public.inkseal_audit_trail where signer_id = s.id and action = 'delivered'), notified_at)
where notified_at is not null;

-- Functions, written by `npm run migration`. Their current text stands in supabase/schemas/.
set check_function_bodies = off;
drop function inkseal_audit_log(uuid,timestamp with time zone,timestamp with time zone,uuid,bigint);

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
    select s.id, s.name, lower(trim(s.email)) as email, s.viewed_at, s.signed_at, s.document_id,
      s.status in ('signed', 'completed') as is_done,
      num_nonnulls(s.viewed_at, s.consented_at, s.signed_at, s.declined_at) > 0 as has_opened,
      num_nonnulls(s.consented_at, s.signed_at) > 0 as has_agreed,
      -- In sequence, people wait for those before them: their own time begins with their letter.
      coalesce(s.asked_at, d.sent_at) as asked_at, d.is_sent,
      coalesce(s.signed_at >= p_from and s.signed_at < p_to, false) as has_signed_now
    from public.inkseal_signers s join documents d on d.id = s.document_id
    where s.role <> 'cc' and d.status <> 'draft'
  ), people as (
    select email, min(name) as name, count(distinct document_id) as agreements, count(*) filter (where has_signed_now) as signed
    from signers where email <> '' and (is_sent or has_signed_now) group by email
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
      'asked', count(*), 'opened', count(*) filter (where has_opened), 'agreed', count(*) filter (where has_agreed),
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

create or replace function app.audit_actor(
  p_action text, p_metadata jsonb, p_created_by uuid, p_signer_name text, p_signer_email text
) returns text language sql stable security definer set search_path = '' as $$
  with member as (select coalesce(p_metadata ->> 'user_id', case p_action when 'created' then p_created_by::text end) as id)
  select case
    when member.id is not null then coalesce(
      (select coalesce(display_name, email) from public.profiles where user_id::text = member.id),
      (select name from public.former_colleagues where user_id::text = member.id limit 1), 'Someone who has left')
    when p_action in ('viewed', 'opened', 'consented', 'field_filled', 'signed', 'signed_in_person', 'declined', 'downloaded')
      then concat(p_signer_name, ' <' || nullif(p_signer_email, '') || '>')
    end
  from member
$$;

create or replace function public.inkseal_audit_log(
  p_workspace_id uuid, p_from timestamptz default null, p_to timestamptz default null,
  p_document_id uuid default null, p_after bigint default 0
) returns table (
  number bigint, id uuid, at text, document_id uuid, document_title text, action text, signer_id uuid,
  signer_name text, signer_email text, ip_address text, user_agent text, geolocation text, metadata text,
  details_hash text, previous_hash text, event_hash text, is_deleted boolean, is_anonymized boolean, actor text
) language sql stable set search_path = '' as $$
  select s.number, s.entry_id, app.utc_text(coalesce(e.created_at, s.created_at)), s.document_id, d.title,
    coalesce(e.action, s.action), s.signer_id,
    coalesce(g.name, e.metadata ->> 'signer_name'), coalesce(g.email, e.metadata ->> 'email'),
    e.ip_address, e.user_agent, e.geolocation::text, coalesce(e.metadata::text, '{}'),
    s.details_hash, s.previous_hash, s.event_hash, e.id is null,
    -- Only a retention rule takes details away by right.
    s.document_id in (select r.document_id from public.inkseal_retention_events r
      where r.workspace_id = p_workspace_id and r.outcome = 'anonymized' and r.document_id is not null),
    app.audit_actor(coalesce(e.action, s.action), e.metadata, d.created_by,
      coalesce(g.name, e.metadata ->> 'signer_name'), coalesce(g.email, e.metadata ->> 'email'))
  from public.inkseal_audit_seals s
  join public.inkseal_documents d on d.id = s.document_id
  left join public.inkseal_audit_trail e on e.id = s.entry_id
  left join public.inkseal_signers g on g.id = s.signer_id
  where d.workspace_id = p_workspace_id and s.number > p_after
    and (p_document_id is null or s.document_id = p_document_id)
    and (p_from is null or s.created_at >= p_from) and (p_to is null or s.created_at < p_to)
  order by s.number limit 1000
$$;

select app.offer('public.inkseal_audit_log(uuid,timestamp with time zone,timestamp with time zone,uuid,bigint)', 'authenticated');

create or replace function public.inkseal_audit_events(
  p_workspace_id uuid, p_text text default '', p_actions text[] default '{}', p_action text default null, p_most integer default 500
) returns table (
  id uuid, document_id uuid, document_title text, action text, actor text, recipient text, ip_address text, created_at timestamptz
) language sql stable security definer set search_path = '' as $$
  select * from (
    select e.id, e.document_id, d.title, e.action,
      app.audit_actor(e.action, e.metadata, d.created_by, coalesce(g.name, e.metadata ->> 'signer_name'),
        coalesce(g.email, e.metadata ->> 'email')) as actor,
      case when e.action in ('delivered', 'reminder_sent') then coalesce(g.name, e.metadata ->> 'email') end as recipient,
      e.ip_address, e.created_at
    from public.inkseal_audit_trail e
    join public.inkseal_documents d on d.id = e.document_id
    left join public.inkseal_signers g on g.id = e.signer_id
    where d.workspace_id = p_workspace_id and p_workspace_id = any (app.my_agreement_workspaces())
      and (p_action is null or e.action = p_action)
  ) found
  where p_text = '' or action = any (p_actions)
    or strpos(lower(concat_ws(' | ', title, actor, recipient, ip_address)), lower(p_text)) > 0
  order by created_at desc, id limit least(p_most, 5000)
$$;

select app.offer('public.inkseal_audit_events(uuid,text,text[],text,integer)', 'authenticated');

create or replace function app.renew_token() returns trigger language plpgsql set search_path = '' as $$
begin
  new.signing_token := replace(gen_random_uuid()::text || gen_random_uuid()::text, '-', '');
  new.consented_at := null;
  new.viewed_at := null;
  new.notified_at := null;
  new.asked_at := null;
  return new;
end $$;

create or replace function app.guard_signer() returns trigger
language plpgsql security definer set search_path = '' as $$
declare v_document public.inkseal_documents;
begin
  select * into v_document from public.inkseal_documents where id = coalesce(new.document_id, old.document_id);
  if v_document.status in ('completed', 'declined', 'voided') then
    raise exception 'This agreement is closed: its signers stay.' using errcode = '42501';
  end if;
  if tg_op = 'DELETE' then return old; end if;
  if tg_op = 'INSERT' then
    new.signing_token := replace(gen_random_uuid()::text || gen_random_uuid()::text, '-', '');
    if new.status <> 'pending' or num_nonnulls(new.signed_at, new.consented_at, new.viewed_at, new.notified_at, new.asked_at, new.declined_at) > 0 then
      raise exception 'Only signing makes someone a signer who has signed.' using errcode = '42501';
    end if;
  elsif (new.status, new.signed_at, new.signing_token, new.document_id, new.consented_at, new.viewed_at,
      new.notified_at, new.asked_at, new.declined_at, new.decline_reason)
      is distinct from (old.status, old.signed_at, old.signing_token, old.document_id, old.consented_at, old.viewed_at,
      old.notified_at, old.asked_at, old.declined_at, old.decline_reason)
    or old.signed_at is not null and (new.name, new.email, new.role, new.order_position, new.auth_method)
      is distinct from (old.name, old.email, old.role, old.order_position, old.auth_method) then
    raise exception 'Only signing changes what a signer has signed.' using errcode = '42501';
  end if;
  return new;
end $$;

create or replace function public.inkseal_note_mail(p_signer_id uuid, p_error text, p_is_reminder boolean) returns void
language plpgsql security definer set search_path = '' as $$
declare v_signer public.inkseal_signers;
begin
  update public.inkseal_signers set
    mail_error = p_error,
    notified_at = case when p_error is null then now() else notified_at end,
    -- A reminder doesn't begin the signer's time anew.
    asked_at = case when p_error is null then coalesce(asked_at, now()) else asked_at end,
    reminder_count = reminder_count + case when p_is_reminder and p_error is null then 1 else 0 end
  where id = p_signer_id returning * into v_signer;
  if v_signer.id is not null and p_error is null then
    perform app.note_agreement(v_signer.document_id, v_signer.id,
      case when p_is_reminder then 'reminder_sent' else 'delivered' end, '{}',
      jsonb_build_object('email', v_signer.email));
  end if;
end $$;

select app.offer('public.inkseal_note_mail(uuid,text,boolean)', 'service_role');
set check_function_bodies = on;
-- End of the functions.
