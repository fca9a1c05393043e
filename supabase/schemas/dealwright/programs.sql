-- Programs that reach the CRM with a key, and forms on websites.

-- The stage that a program means: the one it names, else the first of the pipeline, else that of the first pipeline.
create or replace function app.dealwright_wanted_stage(p_key public.dealwright_api_keys, p_body jsonb) returns uuid
language plpgsql stable security definer set search_path = '' as $$
declare v_id uuid;
begin
  select s.id into v_id from public.dealwright_stages s join public.dealwright_pipelines p on p.id = s.pipeline_id
  where p.workspace_id = p_key.workspace_id and (p_key.scopes = '{}' or p.id::text = any (p_key.scopes))
    and (p_body ->> 'pipeline_id' is null or p.id::text = p_body ->> 'pipeline_id')
    and (p_body ->> 'stage_id' is null or s.id::text = p_body ->> 'stage_id')
  order by p.position, p.created_at, p.id, s.position, s.id limit 1;
  if v_id is null then raise exception 'This key opens no such pipeline or stage.' using errcode = 'PT404'; end if;
  return v_id;
end $$;

-- Whether a visitor may send a form once more. Everybody can read its key, so that whoever sends a hundred must not use up the
-- calls of all others.
create or replace function public.dealwright_let_visitor(p_digest text, p_visitor text) returns boolean
language plpgsql security definer set search_path = '' as $$
declare v_id constant uuid := (select id from public.dealwright_api_keys where key_hash = p_digest and permissions ? 'form');
begin
  return v_id is null or app.let_visitor('leads ' || v_id, p_visitor, 20);
end $$;
select app.offer('public.dealwright_let_visitor(text,text)', 'service_role');

-- Does for a program what a press does for a person: the same rules, webhooks and notices follow.
create or replace function public.dealwright_act(p_key_id uuid, p_action text, p_body jsonb) returns jsonb
language plpgsql security definer set search_path = '' as $$
declare
  v_key public.dealwright_api_keys;
  v_deal public.dealwright_deals;
  v_contact public.dealwright_contacts;
  v_stage_id uuid;
  v_owner_id uuid;
  v_at timestamptz;
  v_id uuid;
begin
  select * into v_key from public.dealwright_api_keys where id = p_key_id;
  -- Whoever made the key answers for what comes through it, as long as they are here.
  select user_id into v_owner_id from public.workspace_members where workspace_id = v_key.workspace_id and user_id = v_key.created_by;

  if p_body ? 'deal_id' then
    select * into v_deal from public.dealwright_deals
    where id = app.dealwright_current('public.dealwright_deals', (p_body ->> 'deal_id')::uuid, v_key.workspace_id)
      and workspace_id = v_key.workspace_id and deleted_at is null and (v_key.scopes = '{}' or pipeline_id::text = any (v_key.scopes)) for update;
    if v_deal.id is null then raise exception 'This key opens no such deal.' using errcode = 'PT404'; end if;
  end if;

  -- Pounds that were stored as euros would be noticed by nobody. Who fills in a form writes what they are used to.
  if not v_key.permissions ? 'form' and p_body ->> 'currency' <> coalesce(v_deal.currency, app.dealwright_currency(v_key.workspace_id)) then
    raise exception 'currency: This deal is in %, and a program can’t bring another one.', coalesce(v_deal.currency, app.dealwright_currency(v_key.workspace_id))
      using errcode = 'PT422';
  end if;

  case p_action
    when 'create_deal' then
      v_stage_id := app.dealwright_wanted_stage(v_key, p_body);
      perform app.dealwright_take_currency(v_key.workspace_id);
      select * into v_contact from public.dealwright_contacts
      where workspace_id = v_key.workspace_id and deleted_at is null and email <> '' and lower(email) = lower(trim(p_body ->> 'contact_email'))
      order by created_at limit 1;
      insert into public.dealwright_deals (workspace_id, pipeline_id, stage_id, title, value, currency, priority, owner_id, contact_id, contact_name,
        contact_email, company_name, company_id, expected_close_date, notes, source_id, position)
      select v_key.workspace_id, s.pipeline_id, s.id, p_body ->> 'title', coalesce((p_body ->> 'value')::numeric, 0),
        coalesce(p_body ->> 'currency', app.dealwright_currency(v_key.workspace_id)), coalesce(p_body ->> 'priority', 'medium'), v_owner_id, v_contact.id,
        coalesce(p_body ->> 'contact_name', v_contact.name), coalesce(p_body ->> 'contact_email', v_contact.email),
        coalesce(p_body ->> 'company_name', v_contact.company), coalesce(p_body ->> 'company_id', v_contact.company_id),
        (p_body ->> 'expected_close_date')::date, p_body ->> 'notes',
        -- By its id, which stays when it is renamed, or its name.
        (select id from public.dealwright_sources
          where workspace_id = v_key.workspace_id and lower(trim(p_body ->> 'source')) in (id::text, lower(name)) limit 1),
        (select coalesce(max(position), 0) + 1 from public.dealwright_deals where stage_id = s.id)
      from public.dealwright_stages s where s.id = v_stage_id
      returning * into v_deal;
    when 'update_deal' then
      update public.dealwright_deals set
        title = coalesce(p_body ->> 'title', title), value = coalesce((p_body ->> 'value')::numeric, value),
        priority = coalesce(p_body ->> 'priority', priority), outcome = coalesce(p_body ->> 'outcome', outcome),
        notes = case when p_body ? 'notes' then p_body ->> 'notes' else notes end
      where id = v_deal.id returning * into v_deal;
    when 'move_deal_stage' then
      v_stage_id := app.dealwright_wanted_stage(v_key, p_body);
      update public.dealwright_deals set stage_id = v_stage_id where id = v_deal.id and stage_id <> v_stage_id;
      select * into v_deal from public.dealwright_deals where id = v_deal.id;
    when 'create_contact' then
      -- Sent twice, it is the same person.
      select id into v_id from public.dealwright_contacts
      where workspace_id = v_key.workspace_id and deleted_at is null and email <> '' and lower(email) = lower(trim(p_body ->> 'email'))
      order by created_at limit 1;
      if v_id is not null then return jsonb_build_object('contact_id', v_id); end if;
      insert into public.dealwright_contacts (workspace_id, name, email, phone, company, company_id)
      values (v_key.workspace_id, p_body ->> 'name', coalesce(trim(p_body ->> 'email'), ''), coalesce(p_body ->> 'phone', ''),
        coalesce(p_body ->> 'company', ''), p_body ->> 'company_id') returning id into v_id;
      return jsonb_build_object('contact_id', v_id);
    when 'log_activity' then
      v_at := coalesce((p_body ->> 'scheduled_at')::timestamptz, now());
      insert into public.dealwright_activities (workspace_id, deal_id, type, title, description, scheduled_at, completed_at, created_by)
      values (v_key.workspace_id, v_deal.id, coalesce(p_body ->> 'type', 'note'), p_body ->> 'title', coalesce(p_body ->> 'description', ''),
        v_at, case when v_at <= now() then v_at end, v_owner_id) returning id into v_id;
      return jsonb_build_object('activity_id', v_id, 'deal_id', v_deal.id);
  end case;
  return jsonb_build_object('deal_id', v_deal.id, 'pipeline_id', v_deal.pipeline_id, 'stage_id', v_deal.stage_id, 'outcome', v_deal.outcome);
end $$;
select app.offer('public.dealwright_act(uuid,text,jsonb)', 'service_role');

-- Somebody filled in a form: a contact, unless their address is known, and a deal.
create or replace function public.dealwright_take_lead(p_key_id uuid, p_lead jsonb) returns uuid
language plpgsql security definer set search_path = '' as $$
declare v_workspace_id constant uuid := (select workspace_id from public.dealwright_api_keys where id = p_key_id);
begin
  if not exists (select from public.dealwright_contacts
    where workspace_id = v_workspace_id and deleted_at is null and email <> '' and lower(email) = lower(trim(p_lead ->> 'contact_email')))
  then
    perform public.dealwright_act(p_key_id, 'create_contact', jsonb_build_object('name', coalesce(p_lead ->> 'contact_name', p_lead ->> 'contact_email'),
      'email', p_lead ->> 'contact_email', 'phone', p_lead ->> 'phone', 'company', p_lead ->> 'company_name', 'company_id', p_lead ->> 'company_id'));
  end if;
  return public.dealwright_act(p_key_id, 'create_deal', jsonb_strip_nulls(p_lead)) ->> 'deal_id';
end $$;
select app.offer('public.dealwright_take_lead(uuid,jsonb)', 'service_role');

-- How the connections to other systems do. Every member may know the counts, without reading keys and logs.
create or replace function public.dealwright_integration_health(p_workspace_id uuid) returns jsonb
language plpgsql stable security definer set search_path = '' as $$
begin
  perform app.dealwright_require(p_workspace_id, 'viewer');
  return (select jsonb_build_object('totalApiRequests', l.total, 'recentApiRequests', l.total,
      'apiErrorRate', coalesce(100.0 * l.failed / nullif(l.total, 0), 0), 'webhookDeliveries', d.total, 'webhookFailures', d.failed,
      'activeApiKeys', (select count(*) from public.dealwright_api_keys where workspace_id = p_workspace_id),
      'activeWebhooks', (select count(*) from public.dealwright_webhooks where workspace_id = p_workspace_id and is_active))
    from (select count(*) as total, count(*) filter (where status_code >= 400) as failed from public.dealwright_api_logs where workspace_id = p_workspace_id) l
    -- One that nobody answered has failed as well.
    cross join (select count(*) as total, count(*) filter (where status_code >= 400 or status_code = 0 or status = 'failed') as failed
      from public.webhook_deliveries where workspace_id = p_workspace_id and app = 'dealwright') d);
end $$;
select app.offer('public.dealwright_integration_health(uuid)', 'authenticated');

-- When mails were sent and how many were opened, by weekday (0 is Sunday) and hour of the reader's zone. Those whose
-- opens can't be counted are left out.
create or replace function public.dealwright_mail_hours(p_workspace_id uuid, p_timezone text)
returns table (weekday int, hour int, sent bigint, opened bigint) language sql stable set search_path = '' as $$
  select extract(dow from at)::int, extract(hour from at)::int, count(*), count(*) filter (where opens > 0)
  from (select sent_at at time zone p_timezone as at, opens from public.dealwright_email_sends
    where workspace_id = p_workspace_id and opens is not null and sent_at is not null) s
  group by 1, 2
$$;
select app.offer('public.dealwright_mail_hours(uuid,text)', 'authenticated');
