create or replace function app.begin_retention() returns trigger
language plpgsql security definer set search_path = '' as $$
begin
  perform public.schedule_work('inkseal-retention', jsonb_build_object('policy_id', new.id, 'lane', new.id),
    now(), format('%s %s', new.id, clock_timestamp()));
  return null;
end $$;

-- A policy looks once a day, however often it is switched on.
create or replace function app.plan_retention(p_policy_id uuid) returns void language sql set search_path = '' as $$
  select public.schedule_work('inkseal-retention', jsonb_build_object('policy_id', id, 'lane', id),
    now() + interval '1 day', format('%s %s', id, current_date + 1))
  from public.inkseal_retention_policies where id = p_policy_id and is_active and not legal_hold
$$;

-- Who did what an entry tells: a colleague, also one who has left, else the signer with their address, or nobody where
-- it happened by itself. A letter has a signer too, who only gets it.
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
    g.name, g.email, e.ip_address, e.user_agent, e.geolocation::text, coalesce(e.metadata::text, '{}'),
    s.details_hash, s.previous_hash, s.event_hash, e.id is null,
    -- Only a retention rule takes details away by right.
    s.document_id in (select r.document_id from public.inkseal_retention_events r
      where r.workspace_id = p_workspace_id and r.outcome = 'anonymized' and r.document_id is not null),
    app.audit_actor(coalesce(e.action, s.action), e.metadata, d.created_by, g.name, g.email)
  from public.inkseal_audit_seals s
  join public.inkseal_documents d on d.id = s.document_id
  left join public.inkseal_audit_trail e on e.id = s.entry_id
  cross join lateral app.signer_then(s.signer_id, coalesce(e.metadata, '{}'), coalesce(e.created_at, s.created_at)) g
  where d.workspace_id = p_workspace_id and s.number > p_after
    -- The backend asks for reports, whose readers may not see these.
    and not (d.is_personal and auth.role() = 'service_role')
    and (p_document_id is null or s.document_id = p_document_id)
    and (p_from is null or s.created_at >= p_from) and (p_to is null or s.created_at < p_to)
  order by s.number limit 1000
$$;
select app.offer('public.inkseal_audit_log(uuid,timestamp with time zone,timestamp with time zone,uuid,bigint)', 'authenticated');

create or replace function app.is_held(p_document public.inkseal_documents) returns boolean
language sql stable security definer set search_path = '' as $$
  select exists (
    select from public.inkseal_retention_policies h
    where h.workspace_id = p_document.workspace_id and h.legal_hold and h.is_active
      and (h.document_types = '{}' or p_document.document_type = any (h.document_types)))
$$;

-- What has no other signed copy than this agreement, such as "a contract in Pactora".
create or replace function app.signed_paper(p_document public.inkseal_documents) returns text
language sql stable security definer set search_path = '' as $$
  select app.signed_papers(jsonb_build_array(jsonb_build_object('id', p_document.id, 'custom_fields', p_document.custom_fields)))
    ->> p_document.id::text where p_document.status = 'completed'
$$;

-- The same by their ids, for [{id, custom_fields}] of agreements that all have signed.
create or replace function app.signed_papers(p_agreements jsonb) returns jsonb language sql stable security definer set search_path = '' as $$
  select coalesce(jsonb_object_agg(key, value), '{}') from (
    select distinct on (key) key, value
    from app.ask('signed_papers', jsonb_build_object('agreements', coalesce(p_agreements, '[]'))) with ordinality a (app, answer, n)
    cross join jsonb_each_text(a.answer) order by key, n) f
$$;

-- What a policy reaches, and why it leaves some of it alone: archived papers are still there, others are gone for good.
create or replace function app.retention_reach(p_policy public.inkseal_retention_policies, p_document_id uuid default null)
returns table (id uuid, title text, status text, ended_at timestamptz, held_by text)
language sql stable set search_path = '' as $$
  with reached as materialized (
    select d, e.ended_at
    from public.inkseal_documents d, lateral (select app.ended_at(d) as ended_at offset 0) e
    where d.workspace_id = p_policy.workspace_id and not p_policy.legal_hold
      and (p_document_id is null or d.id = p_document_id)
      and d.status in ('completed', 'voided', 'expired', 'declined')
      and (p_policy.document_types = '{}' or d.document_type = any (p_policy.document_types))
      and e.ended_at <= now() - interval '1 day' * p_policy.retention_days
      and not exists (select from public.inkseal_retention_events done where done.policy_id = p_policy.id
        and done.document_id = d.id and done.outcome in ('archived', 'deleted', 'anonymized'))
  ), signed as materialized (
    -- About all at once: each question goes to several apps.
    select app.signed_papers(jsonb_agg(jsonb_build_object('id', (d).id, 'custom_fields', (d).custom_fields))) as papers
    from reached where p_policy.action <> 'archive' and (d).status = 'completed')
  select (d).id, (d).title, (d).status, ended_at, case
    when app.is_held(d) then 'Under a legal hold' else 'The signed copy of ' || (papers ->> (d).id::text) end
  from reached, signed order by 4, 1
$$;

-- What a policy would take if it were switched on now.
create or replace function public.inkseal_retention_preview(p_policy_id uuid)
returns table (id uuid, title text, status text, ended_at timestamptz, held_by text)
language sql stable security definer set search_path = '' as $$
  select r.* from public.inkseal_retention_policies p, lateral app.retention_reach(p) r
  where p.id = p_policy_id and p.workspace_id = any ((select app.my_agreement_workspaces())::uuid[]) and r.id <> all ((select app.my_closed_agreements())::uuid[])
$$;
select app.offer('public.inkseal_retention_preview(uuid)', 'authenticated');

-- The next agreements that a policy takes; those that something holds are noted once and stay until it lets them go.
create or replace function public.inkseal_next_retained(p_policy_id uuid, p_most integer) returns setof uuid
language plpgsql security definer set search_path = '' as $$
declare v_policy public.inkseal_retention_policies;
begin
  select * into v_policy from public.inkseal_retention_policies where id = p_policy_id and is_active;
  if v_policy.id is null then return; end if;
  insert into public.inkseal_retention_events (workspace_id, policy_id, document_id, document_title, outcome, detail)
  select v_policy.workspace_id, p_policy_id, r.id, r.title, 'held', r.held_by
  from app.retention_reach(v_policy) r where r.held_by is not null on conflict do nothing;
  return query select r.id from app.retention_reach(v_policy) r where r.held_by is null limit p_most;
end $$;
select app.offer('public.inkseal_next_retained(uuid,integer)', 'service_role');

-- A legal hold begins the moment that it is written down: it takes nothing, and one that waits for a switch
-- comes too late.
create or replace function app.guard_policy() returns trigger language plpgsql set search_path = '' as $$
begin
  if new.legal_hold then
    if tg_op = 'INSERT' or not old.legal_hold then new.is_active := true; end if;
  elsif tg_op = 'INSERT' or old.is_active and
    (new.action, new.retention_days, new.document_types, new.legal_hold)
      is distinct from (old.action, old.retention_days, old.document_types, old.legal_hold) then
    new.is_active := false;
  end if;
  return new;
end $$;

-- The newest events of a workspace's agreements that fit a text: an agreement's title, a person, a network address, or
-- one of the actions whose names fit it. With an action, only that one.
create or replace function public.inkseal_audit_events(
  p_workspace_id uuid, p_text text default '', p_actions text[] default '{}', p_action text default null, p_most integer default 500
) returns table (
  id uuid, document_id uuid, document_title text, action text, actor text, recipient text, ip_address text, created_at timestamptz
) language sql stable security definer set search_path = '' as $$
  select * from (
    select e.id, e.document_id, d.title, e.action,
      app.audit_actor(e.action, e.metadata, d.created_by, g.name, g.email) as actor,
      case when e.action in ('delivered', 'reminder_sent') then coalesce(g.name, g.email) end as recipient,
      e.ip_address, e.created_at
    from public.inkseal_audit_trail e
    join public.inkseal_documents d on d.id = e.document_id
    cross join lateral app.signer_then(e.signer_id, e.metadata, e.created_at) g
    where d.workspace_id = p_workspace_id and p_workspace_id = any (app.my_agreement_workspaces())
      and (p_action is null or e.action = p_action) and d.id <> all ((select app.my_closed_agreements())::uuid[])
  ) found
  where p_text = '' or action = any (p_actions)
    or strpos(lower(concat_ws(' | ', title, actor, recipient, ip_address)), lower(p_text)) > 0
  order by created_at desc, id limit least(p_most, 5000)
$$;
select app.offer('public.inkseal_audit_events(uuid,text,text[],text,integer)', 'authenticated');
