-- Functions, written by `npm run migration`. Their current text stands in supabase/schemas/.
set check_function_bodies = off;
create or replace function public.inkseal_follow_delegation(p_id uuid) returns setof uuid
language plpgsql security definer set search_path = '' as $$
declare
  v public.inkseal_delegations;
  v_signer record;
begin
  select * into v from public.inkseal_delegations where id = p_id for update;
  if v.status in ('active', 'pending') then
    update public.inkseal_delegations set
      status = case when ends_on < current_date then 'expired' when starts_on > current_date then 'pending' else 'active' end
    where id = p_id returning * into v;
  end if;
  if v.status in ('expired', 'revoked') then
    for v_signer in
      select s.id, s.document_id, s.name, s.stands_in_for, d.status as document_status from public.inkseal_signers s
      join public.inkseal_documents d on d.id = s.document_id
      where s.stands_in_for ->> 'delegation_id' = p_id::text and s.status = 'pending'
        and d.status in ('draft', 'sent', 'pending', 'in_progress', 'expired')
    loop
      update public.inkseal_signers set name = v_signer.stands_in_for ->> 'name', email = v_signer.stands_in_for ->> 'email', stands_in_for = null
      where id = v_signer.id;
      perform app.note_agreement(v_signer.document_id, v_signer.id, 'delegation_ended', '{}',
        jsonb_build_object('from', v_signer.name, 'to', v_signer.stands_in_for ->> 'name'));
      -- One that has expired may be extended later, and its signers hear of it then.
      if v_signer.document_status <> 'expired' then return next v_signer.document_id; end if;
    end loop;
  end if;
  return query select d.id from public.inkseal_documents d
    where app.covers(v, d) and d.status in ('pending', 'in_progress') and exists (
      select from public.inkseal_signers s join auth.users u on lower(u.email) = lower(trim(s.email))
      where s.document_id = d.id and s.status = 'pending' and u.id = v.delegator_id);
end $$;

select app.offer('public.inkseal_follow_delegation(uuid)', 'service_role');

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
      d.signing_order is distinct from 'sequential' or s.asked_at is not null or s.order_position <= coalesce(
        min(s.order_position) filter (where s.status not in ('signed', 'completed')) over (partition by s.document_id),
        s.order_position) as was_asked,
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
set check_function_bodies = on;
-- End of the functions.
