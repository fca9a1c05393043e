-- What a purchase counts for its campaigns is written down by whoever reports it, who knows whether the shop named one.
drop trigger credit on public.heraldo_events;

-- Readers who came in with a list that asks first, never answered, and were taken out of it.
create table app.heraldo_unconfirmed (
  subscriber_id uuid primary key references public.heraldo_subscribers (id) on delete cascade
);

-- What is still to be added to the totals of automations.
create table app.heraldo_contact_changes (
  automation_id uuid not null references public.heraldo_automations (id) on delete cascade,
  entries int not null,
  inside int not null,
  completed int not null
);
create index on app.heraldo_contact_changes (automation_id);

-- Functions, written by `npm run migration`. Their current text stands in supabase/schemas/.
set check_function_bodies = off;
drop function app.heraldo_credit();

create or replace function app.queue_delivery(p_app text, p_workspace_id uuid, p_webhook_id uuid, p_event text, p_data jsonb)
returns uuid language sql security definer set search_path = '' as $$
  select (app.queue_deliveries(p_app, p_workspace_id, p_webhook_id, p_event, array[p_data]))[1]
$$;

create or replace function app.queue_deliveries(p_app text, p_workspace_id uuid, p_webhook_id uuid, p_event text, p_data jsonb[])
returns uuid[] language plpgsql security definer set search_path = '' as $$
declare v_ids uuid[];
begin
  delete from public.webhook_deliveries where webhook_id = p_webhook_id and created_at < now() - interval '30 days';
  with delivery as (
    insert into public.webhook_deliveries (app, workspace_id, webhook_id, event, payload)
    select p_app, p_workspace_id, p_webhook_id, p_event, data from unnest(p_data) data returning id
  ), work as (
    insert into public.due_work (kind, payload, occasion)
    select 'webhook-delivery', jsonb_build_object('delivery_id', id, 'lane', p_webhook_id), id::text from delivery
  )
  select array_agg(id) into v_ids from delivery;
  notify due_work;
  return v_ids;
end $$;

create or replace function app.heraldo_automation_gaps(p_automation public.heraldo_automations) returns table (step text, gap text)
language sql stable security definer set search_path = '' as $$
  with step as (
    select n ->> 'id' as id, n ->> 'type' as type, coalesce(asked ->> 'test', n ->> 'kind') as does, nullif(trim(asked ->> 'value'), '') as value, asked, place
    from jsonb_array_elements(p_automation.nodes) with ordinality s (n, place), app.heraldo_asked(n) asked
  ), whole as (
    select case
      when p_automation.nodes = '[]' then 'Add a step first.'
      when app.heraldo_trigger_of(p_automation) in ('tag', 'event', 'segment') and app.heraldo_awaited(p_automation) is null
        then format('Choose the %s that lets readers in.', app.heraldo_trigger_of(p_automation))
      when app.heraldo_trigger_of(p_automation) = 'segment' then (
        select case when count(*) = 0 then 'The segment that lets readers in no longer exists.'
          else max(app.filter_gap('public.heraldo_subscribers', conditions)) end
        from public.heraldo_segments where workspace_id = p_automation.workspace_id and id::text = app.heraldo_awaited(p_automation))
      when app.heraldo_trigger_of(p_automation) = 'subscriber' and app.heraldo_awaited(p_automation) is not null and not exists (
        select from public.heraldo_audiences where workspace_id = p_automation.workspace_id and id::text = app.heraldo_awaited(p_automation))
        then 'The audience that lets readers in no longer exists.'
      when app.heraldo_trigger_of(p_automation) = 'form' and app.heraldo_awaited(p_automation) is not null and not exists (
        select from public.heraldo_forms where workspace_id = p_automation.workspace_id and id::text = app.heraldo_awaited(p_automation))
        then 'The form that lets readers in no longer exists.'
      when p_automation.trigger_config ->> 'exit_condition' = 'goal' and coalesce(p_automation.trigger_config ->> 'goal', '') = ''
        then 'Choose the event that is its goal.'
      when p_automation.trigger_config ->> 'exit_condition' = 'tag_removed'
        and coalesce(nullif(p_automation.trigger_config ->> 'exit_tag', ''), p_automation.trigger_config ->> 'tag', '') = ''
        then 'Choose the tag whose removal ends it.'
      when exists (select from step where type = 'email') and not exists (select from public.heraldo_settings
        where workspace_id = p_automation.workspace_id and trim(company_name) <> '' and trim(company_address) <> '')
        then 'Every newsletter must say who writes, and from where. Add your company and its postal address in the settings.'
    end as gap
  )
  select null, gap from whole where gap is not null
  union all
  select id, gap from (
    select id, place, case
      when type = 'email' then (
        select case when c.id is null then 'Write this email first.' when trim(coalesce(c.subject, '')) = '' then 'This email has no subject line yet.'
          when jsonb_array_length(app.list(c.content -> 'blocks')) = 0 then 'This email is empty.' end
        from (values (1)) one left join public.heraldo_campaigns c
          on c.id::text = asked ->> 'campaign_id' and c.workspace_id = p_automation.workspace_id and c.is_automatic)
      when type = 'delay' then case when coalesce(asked ->> 'delay_value', '') !~ '^0*[1-9]\d{0,3}$'
        or coalesce(nullif(asked ->> 'delay_unit', ''), 'days') not in ('minutes', 'hours', 'days', 'weeks') then 'Say how long to wait.' end
      when type = 'condition' then case
        when does is null or does not in ('opened', 'clicked', 'tag', 'event', 'segment') then 'Choose what is tested.'
        when does in ('tag', 'event', 'segment') and value is null then format('Choose the %s that is tested.', does)
        when does = 'segment' and not exists (select from public.heraldo_segments where workspace_id = p_automation.workspace_id and id::text = value)
          then 'The segment that is tested no longer exists.' end
      when type = 'action' then case
        when does is null or does not in ('add_tag', 'remove_tag', 'set_stage', 'add_to_audience') then 'Choose what is done.'
        when value is null then 'Say which one.'
        when does = 'add_to_audience' and not exists (select from public.heraldo_audiences where workspace_id = p_automation.workspace_id and id::text = value)
          then 'The audience no longer exists.' end
      else format('Nothing here does “%s”.', type)
    end as gap from step
  ) s where gap is not null
$$;

create or replace function app.heraldo_keep_used() returns trigger language plpgsql security definer set search_path = '' as $$
declare v_name text;
begin
  select name into v_name from public.heraldo_automations a
  where workspace_id = old.workspace_id and status = 'active' and (app.heraldo_awaited(a) = old.id::text or strpos(nodes::text, old.id::text) > 0) limit 1;
  if found then raise exception 'The automation “%” needs this. Change or pause it first.', v_name using errcode = 'PT409'; end if;
  return old;
end $$;

create or replace function app.heraldo_wake(p_automation_id uuid, p_at timestamptz) returns void
language plpgsql security definer set search_path = '' as $$
begin
  if not exists (select from public.due_work where kind = 'heraldo-automation' and lane = p_automation_id::text and status = 'waiting' and due_at <= p_at) then
    perform public.schedule_work('heraldo-automation', jsonb_build_object('automation_id', p_automation_id, 'lane', p_automation_id), p_at);
  end if;
end $$;

create or replace function public.heraldo_take_contacts(p_automation_id uuid) returns jsonb
language plpgsql security definer set search_path = '' as $$
declare
  v_automation public.heraldo_automations;
  v_first public.heraldo_automation_contacts;
  v_standing jsonb;
begin
  select * into v_automation from public.heraldo_automations where id = p_automation_id and status = 'active';
  if not found then return null; end if;
  loop
    select * into v_first from public.heraldo_automation_contacts
    where automation_id = p_automation_id and status in ('active', 'waiting') and due_at <= now() order by due_at limit 1;
    if not found then return null; end if;
    with taken as (
      select c.id, c.step, c.tries, c.woken, c.subscriber_id from public.heraldo_automation_contacts c
      where automation_id = p_automation_id and status in ('active', 'waiting') and due_at <= now()
        and step is not distinct from v_first.step and woken is not distinct from v_first.woken order by due_at limit 1000
    ), held as (
      -- Whoever hasn't confirmed yet that they want mail stands still until they do.
      update public.heraldo_automation_contacts c set status = 'waiting', due_at = null
      from taken join public.heraldo_subscribers r on r.id = taken.subscriber_id
      where c.id = taken.id and taken.step is null and (
        exists (select from app.heraldo_unconfirmed u where u.subscriber_id = r.id)
        or exists (select from public.heraldo_audience_subscribers a where a.subscriber_id = r.id and a.confirmed_at is null and a.joined_at = r.created_at)
          and not exists (select from public.heraldo_audience_subscribers a where a.subscriber_id = r.id and a.confirmed_at is not null))
      returning c.id
    )
    select jsonb_agg(jsonb_build_object('id', id, 'step', step, 'tries', tries, 'woken', woken)) into v_standing
    from taken where id not in (select id from held);
    if v_standing is not null then return jsonb_build_object('nodes', v_automation.nodes, 'standing', v_standing); end if;
  end loop;
end $$;

select app.offer('public.heraldo_take_contacts(uuid)', 'service_role');

create or replace function public.heraldo_plan_automation(p_automation_id uuid) returns void
language plpgsql security definer set search_path = '' as $$
declare
  v_automation public.heraldo_automations;
  v_next timestamptz;
begin
  perform app.heraldo_add_up(p_automation_id);
  select * into v_automation from public.heraldo_automations where id = p_automation_id and status = 'active';
  if not found then return; end if;
  select min(due_at) into v_next from public.heraldo_automation_contacts where automation_id = p_automation_id and status in ('active', 'waiting');
  if app.heraldo_trigger_of(v_automation) = 'segment' then v_next := least(v_next, now() + interval '5 minutes'); end if;
  if v_next is not null then perform app.heraldo_wake(p_automation_id, greatest(v_next, now())); end if;
end $$;

select app.offer('public.heraldo_plan_automation(uuid)', 'service_role');

create or replace function app.heraldo_add_to_stats(p_automation_id uuid, p_entries bigint, p_inside bigint, p_completed bigint) returns void
language plpgsql security definer set search_path = '' as $$
begin
  insert into app.heraldo_contact_changes (automation_id, entries, inside, completed)
  select id, p_entries, p_inside, p_completed from public.heraldo_automations where id = p_automation_id;
  if found and not app.heraldo_add_up(p_automation_id) then perform app.heraldo_wake(p_automation_id, now() + interval '10 seconds'); end if;
end $$;

create or replace function app.heraldo_add_up(p_automation_id uuid) returns boolean
language plpgsql security definer set search_path = '' as $$
begin
  perform from public.heraldo_automations where id = p_automation_id for no key update skip locked;
  if not found then return false; end if;
  with change as (
    delete from app.heraldo_contact_changes where automation_id = p_automation_id returning entries, inside, completed
  ), total as (
    select (stats ->> 'total_entries')::int + sum(c.entries) as entries, (stats ->> 'active_contacts')::int + sum(c.inside) as inside,
      (stats ->> 'completed')::int + sum(c.completed) as done
    from public.heraldo_automations, change c where id = p_automation_id group by stats
  )
  update public.heraldo_automations set stats = jsonb_build_object('total_entries', entries, 'active_contacts', greatest(inside, 0),
    'completed', done, 'conversion_rate', case when entries > 0 then round(done * 100.0 / entries, 1) else 0 end)
  from total where id = p_automation_id;
  return true;
end $$;

create or replace function app.heraldo_guard_campaign() returns trigger language plpgsql set search_path = '' as $$
begin
  if tg_op = 'DELETE' then
    if old.status not in ('draft', 'archived') or old.sent_at is not null then
      raise exception 'A campaign that went out stays, with what it brought. Archive it instead.' using errcode = 'PT409';
    elsif old.is_automatic and exists (
      select from public.heraldo_automations where workspace_id = old.workspace_id and status <> 'draft' and strpos(nodes::text, old.id::text) > 0)
    then
      raise exception 'An automation sends this email. Take it out there first.' using errcode = 'PT409';
    end if;
    return old;
  end if;
  if tg_op = 'INSERT' then
    new.status := 'draft';
    new.sent_at := null;
    new.needs_approval := false;
    return new;
  end if;
  if (new.status, new.sent_at, new.needs_approval, new.is_automatic) is distinct from (old.status, old.sent_at, old.needs_approval, old.is_automatic) then
    raise exception 'Start, pause or archive a campaign to change where it stands.' using errcode = '42501';
  end if;
  if (old.status in ('sending', 'paused') or old.sent_at is not null) and app.heraldo_digest(new) <> app.heraldo_digest(old) then
    raise exception 'This campaign is on its way already. Duplicate it to write another.' using errcode = 'PT409';
  end if;
  return new;
end $$;

create or replace function app.heraldo_log_forgotten() returns trigger
language plpgsql security definer set search_path = '' as $$
begin
  insert into public.heraldo_compliance_log (workspace_id, event_type, category, description, created_by)
  select c.workspace_id, 'data_deletion_request', 'data_rights', format('%s deleted. What they were sent and what they bought stays in the figures, with their address.', case count(*) when 1 then 'One reader was' else count(*) || ' readers were' end), auth.uid()
  from changed c join public.workspaces w on w.id = c.workspace_id group by c.workspace_id;
  return null;
end $$;

create or replace function public.heraldo_report_event(p_workspace_id uuid, p_event jsonb) returns uuid
language plpgsql security definer set search_path = '' as $$
declare
  v_event public.heraldo_events := jsonb_populate_record(null::public.heraldo_events, p_event);
  v_email constant text := lower(trim(v_event.email));
  v_at constant timestamptz := least(coalesce(v_event.occurred_at, now()), now());
  v_reader uuid;
  v_campaign uuid;
  v_new public.heraldo_events;
begin
  select id into v_reader from public.heraldo_subscribers where workspace_id = p_workspace_id and lower(email) = v_email limit 1;
  if v_event.campaign_id is not null then
    select id into v_campaign from public.heraldo_campaigns where id = v_event.campaign_id and workspace_id = p_workspace_id;
    if not found then raise exception 'There is no such campaign.' using errcode = 'PT422'; end if;
  else
    select campaign_id into v_campaign from public.heraldo_link_clicks
    where subscriber_id = v_reader and clicked_at between v_at - interval '30 days' and v_at order by clicked_at desc limit 1;
  end if;

  insert into public.heraldo_custom_events (workspace_id, key, name)
  values (p_workspace_id, v_event.key, initcap(translate(v_event.key, '._', '  '))) on conflict (workspace_id, key) do nothing;
  insert into public.heraldo_events (workspace_id, key, email, subscriber_id, amount, currency, campaign_id, properties, external_id, occurred_at)
  values (p_workspace_id, v_event.key, v_email, v_reader, v_event.amount, v_event.currency, v_campaign,
    coalesce(v_event.properties, '{}'), v_event.external_id, v_at)
  on conflict (workspace_id, external_id) do nothing returning * into v_new;
  if v_new.id is null then
    return (select id from public.heraldo_events where workspace_id = p_workspace_id and external_id = v_event.external_id);
  end if;
  perform app.heraldo_credit(v_new, v_event.campaign_id is not null) where v_new.amount is not null;

  if v_reader is not null then
    -- Whoever reached a goal hears no more of what leads there.
    perform app.heraldo_leave_for(p_workspace_id, array[v_reader], 'goal', v_event.key);
    perform app.heraldo_start(p_workspace_id, 'event', v_event.key, array[v_reader]);
  end if;
  return v_new.id;
end $$;

select app.offer('public.heraldo_report_event(uuid,jsonb)', 'service_role');

create or replace function app.heraldo_tell_readers(p_workspace_id uuid, p_events text[], p_ids uuid[], p_more jsonb default '{}') returns void
language plpgsql security definer set search_path = '' as $$
declare v_told jsonb[];
begin
  if not app.heraldo_hears(p_workspace_id, p_events) or current_setting('app.quiet', true) = 'true' then return; end if;
  v_told := array(
    select jsonb_build_object('subscriber', jsonb_build_object('id', id, 'email', email, 'first_name', first_name, 'last_name', last_name, 'tags', tags)) || p_more
    from public.heraldo_subscribers where id = any (p_ids));
  perform app.queue_deliveries('heraldo', p_workspace_id, w.id, event, v_told)
  from public.heraldo_webhook_endpoints w, unnest(p_events) event where w.workspace_id = p_workspace_id and w.is_active and event = any (w.events);
end $$;

create or replace function app.heraldo_welcome(p_workspace_id uuid, p_audience_id uuid, p_form_id uuid, p_ids uuid[]) returns void
language plpgsql security definer set search_path = '' as $$
begin
  delete from app.heraldo_unconfirmed where subscriber_id = any (p_ids);
  perform app.heraldo_start(p_workspace_id, 'subscriber', p_audience_id::text, p_ids);
  if p_form_id is not null then perform app.heraldo_start(p_workspace_id, 'form', p_form_id::text, p_ids); end if;
end $$;

create or replace function public.heraldo_write_campaign(p_workspace_id uuid, p_values jsonb, p_id uuid default null) returns public.heraldo_campaigns
language plpgsql security definer set search_path = '' as $$
declare
  v public.heraldo_campaigns;
  v_new public.heraldo_campaigns;
begin
  if p_id is not null then
    select * into v from public.heraldo_campaigns where id = p_id and workspace_id = p_workspace_id and channel = 'email' and not is_automatic for update;
    if not found then raise exception 'There is no such campaign.' using errcode = 'PT404'; end if;
    if v.status not in ('draft', 'scheduled') or v.sent_at is not null then
      raise exception 'This campaign is on its way already. Duplicate it to write another.' using errcode = 'PT409';
    end if;
  end if;
  v_new := jsonb_populate_record(v, p_values);
  if v_new.audience_id is not null and v_new.segment_id is not null then
    raise exception 'A campaign goes to an audience or to a segment, not to both.' using errcode = 'PT422';
  end if;
  if p_id is null then
    insert into public.heraldo_campaigns (workspace_id, name, subject, preheader, content, audience_id, segment_id, tags)
    values (p_workspace_id, v_new.name, v_new.subject, v_new.preheader, coalesce(v_new.content, '{"blocks": []}'), v_new.audience_id, v_new.segment_id, coalesce(v_new.tags, '{}'))
    returning * into v;
  else
    update public.heraldo_campaigns set name = v_new.name, subject = v_new.subject, preheader = v_new.preheader, content = v_new.content,
      audience_id = v_new.audience_id, segment_id = v_new.segment_id, tags = v_new.tags
    where id = p_id returning * into v;
  end if;
  return v;
end $$;

select app.offer('public.heraldo_write_campaign(uuid,jsonb,uuid)', 'service_role');

create or replace function public.heraldo_send_message(p_workspace_id uuid, p_template text, p_to text, p_fields jsonb, p_external_id text default null)
returns public.heraldo_transactional_messages language plpgsql security definer set search_path = '' as $$
declare
  v_template public.heraldo_transactional_templates;
  v_message public.heraldo_transactional_messages;
begin
  select * into v_message from public.heraldo_transactional_messages where workspace_id = p_workspace_id and external_id = p_external_id;
  if found then return v_message; end if;
  select * into v_template from public.heraldo_transactional_templates where workspace_id = p_workspace_id and slug = p_template;
  if not found then raise exception 'There is no template “%”.', p_template using errcode = 'PT422'; end if;
  insert into public.heraldo_transactional_messages (id, workspace_id, template_id, template_slug, recipient_email, subject, external_id)
  values (gen_random_uuid(), p_workspace_id, v_template.id, v_template.slug, lower(trim(p_to)), v_template.subject, p_external_id)
  on conflict (workspace_id, external_id) do nothing returning * into v_message;
  if v_message.id is null then return public.heraldo_send_message(p_workspace_id, p_template, p_to, p_fields, p_external_id); end if;
  -- These go to customers who wait for them; only how often one address gets any is bounded. Each order has its own.
  perform public.count_letter(p_to, null, p_workspace_id, concat_ws(' ', 'message', p_workspace_id, p_external_id), 10000);
  insert into app.heraldo_message_fields (message_id, fields) values (v_message.id, p_fields);
  perform app.heraldo_write_message(v_message, v_template);
  return v_message;
end $$;

select app.offer('public.heraldo_send_message(uuid,text,text,jsonb,text)', 'service_role');

create or replace function app.heraldo_write_message(p_message public.heraldo_transactional_messages, p_template public.heraldo_transactional_templates) returns void
language plpgsql security definer set search_path = '' as $$
declare
  v_mailing uuid;
  v_missing text;
begin
  -- A receipt without its total is worse than none. What may be left open comes as an empty text.
  select name into v_missing
  from regexp_matches(p_template.subject || ' ' || p_template.html, '\{\{\s*([A-Za-z0-9_.-]+(?: +[A-Za-z0-9_.-]+)*)\s*\}\}', 'g') with ordinality m (part, place), lateral (select part[1]) n (name)
  where name <> 'suite_url' and not exists (select from app.heraldo_message_fields where message_id = p_message.id and fields ? name)
  order by place limit 1;
  if v_missing is not null then
    raise exception 'The template “%” asks for “%”, and the data of this message has none.', p_template.slug, v_missing using errcode = 'PT422';
  end if;
  -- Every message with the same text and sender belongs to one mailing.
  select md5(concat_ws(' ', p_template.id, p_template.subject, p_template.html, from_name, from_email, reply_to))::uuid into v_mailing
  from public.heraldo_sender(p_message.workspace_id);
  insert into public.mailings (id, workspace_id, app, is_automatic, is_followed, from_name, from_email, reply_to, subject, html)
  select v_mailing, p_message.workspace_id, 'heraldo-receipts', true, true, from_name, from_email, reply_to, p_template.subject, p_template.html
  from public.heraldo_sender(p_message.workspace_id)
  on conflict (id) do nothing;
  insert into public.mail_letters (id, mailing_id, email, fields)
  select p_message.id, v_mailing, p_message.recipient_email, fields from app.heraldo_message_fields where message_id = p_message.id
  on conflict (id) do update set status = 'waiting', due_at = now(), attempts = 0, error = null, mailing_id = excluded.mailing_id, fields = excluded.fields;
  perform public.wake_mail();
end $$;

create or replace function app.heraldo_messages_told(p_events jsonb) returns void language plpgsql security definer set search_path = '' as $$
begin
  update public.heraldo_transactional_messages m set
    status = case when event in ('sent', 'failed', 'uncertain', 'bounced') then event when event = 'dropped' then 'failed' else status end,
    -- What held it up for a while is over.
    error_message = case when event <> 'sent' then coalesce(e ->> 'error', error_message) end,
    delivered_at = case when event = 'sent' then now() when event <> 'bounced' then delivered_at end,
    opened_at = coalesce(opened_at, case when event = 'opened' then now() end), clicked_at = coalesce(clicked_at, case when event = 'clicked' then now() end),
    bounced_at = coalesce(bounced_at, case when event = 'bounced' or event = 'failed' and e ? 'bounce' then now() end)
  from (select (e ->> 'id')::uuid as id, e ->> 'event' as event, e from jsonb_array_elements(p_events) e) told
  where m.id = told.id;
  delete from app.heraldo_message_fields f using public.heraldo_transactional_messages m where m.id = f.message_id and m.status = 'sent'
    and m.id in (select (e ->> 'id')::uuid from jsonb_array_elements(p_events) e);
end $$;

create or replace function app.heraldo_credit(p_event public.heraldo_events, p_is_named boolean) returns void
language sql security definer set search_path = '' as $$
  with credited as (
    select campaign_id, min(clicked_at) as first_at, max(clicked_at) as last_at from public.heraldo_link_clicks
    where not p_is_named and subscriber_id = p_event.subscriber_id
      and clicked_at between p_event.occurred_at - interval '30 days' and p_event.occurred_at group by 1
    union all
    select p_event.campaign_id, p_event.occurred_at, p_event.occurred_at where p_is_named
  )
  insert into public.heraldo_credits (event_id, campaign_id, workspace_id, currency, occurred_at, last_touch, first_touch, linear)
  select p_event.id, campaign_id, p_event.workspace_id, p_event.currency, p_event.occurred_at,
    case row_number() over (order by last_at desc, campaign_id) when 1 then p_event.amount else 0 end,
    case row_number() over (order by first_at, campaign_id) when 1 then p_event.amount else 0 end,
    p_event.amount / count(*) over ()
  from credited
$$;

create or replace function app.heraldo_reached_sql(p_campaign public.heraldo_campaigns) returns text
language sql stable set search_path = '' as $$
  select format('r.unsubscribed_at is null and r.bounce_type is distinct from ''hard''
    and (select s.id from public.heraldo_suppressions s where s.workspace_id = r.workspace_id and s.entry_type = ''email''
      and s.value = lower(r.email) and coalesce(s.expires_at > now(), true)) is null
    and (select s.id from public.heraldo_suppressions s where s.workspace_id = r.workspace_id and s.entry_type = ''domain''
      and s.value = split_part(lower(r.email), ''@'', 2) and coalesce(s.expires_at > now(), true)) is null
    and coalesce((select bool_or(a.confirmed_at is not null) or bool_and(a.joined_at <> r.created_at)
      from public.heraldo_audience_subscribers a where a.subscriber_id = r.id), true)
    and (select u.subscriber_id from app.heraldo_unconfirmed u where u.subscriber_id = r.id) is null
    and coalesce((select app.heraldo_wants(p, %L) from public.heraldo_subscriber_preferences p where p.subscriber_id = r.id), true)',
    app.heraldo_topics_of(p_campaign))
$$;

create or replace function app.heraldo_keep_unconfirmed() returns trigger language plpgsql security definer set search_path = '' as $$
begin
  insert into app.heraldo_unconfirmed (subscriber_id)
  select distinct r.id from gone join public.heraldo_subscribers r on r.id = gone.subscriber_id
  where gone.confirmed_at is null and gone.joined_at = r.created_at
    and not exists (select from public.heraldo_audience_subscribers a where a.subscriber_id = r.id and a.confirmed_at is not null)
  on conflict do nothing;
  return null;
end $$;

create or replace function app.heraldo_confirm_mailing(p_audience public.heraldo_audiences, p_has_more boolean) returns void
language sql security definer set search_path = '' as $$
  insert into public.mailings (id, workspace_id, app, is_automatic, has_more, from_name, from_email, subject, html, footer)
  select p_audience.id, p_audience.workspace_id, 'heraldo-confirm', true, p_has_more, w.from_name, w.from_email,
    'Please confirm your subscription',
    '<p>Hello,</p><p>you were added to “{{audience}}”. Please confirm that you want these emails:</p><p><a href="{{page_url}}">Yes, send them to me</a></p><p>If not, do nothing: this list won''t write to you.</p>',
    nullif(concat_ws(E'\n', nullif(s.company_name, ''), nullif(s.company_address, '')), '')
  from public.heraldo_sender(p_audience.workspace_id) w left join public.heraldo_settings s on s.workspace_id = p_audience.workspace_id
  on conflict (id) do update set has_more = mailings.has_more or p_has_more, status = 'active',
    from_name = excluded.from_name, from_email = excluded.from_email, footer = excluded.footer
$$;

create or replace function public.heraldo_save_choices(p_letter_id uuid, p_choices jsonb) returns void
language plpgsql security definer set search_path = '' as $$
declare
  v_workspace uuid;
  v_email text;
  v_reader uuid;
begin
  select m.workspace_id, lower(l.email) into v_workspace, v_email
  from public.mail_letters l join public.mailings m on m.id = l.mailing_id where l.id = p_letter_id;
  select id into v_reader from public.heraldo_subscribers where workspace_id = v_workspace and lower(email) = v_email limit 1;
  -- Both come from the owner of the address alone.
  if (p_choices ->> 'back')::boolean or (p_choices ->> 'confirm')::boolean then
    delete from public.heraldo_suppressions where workspace_id = v_workspace and entry_type = 'email' and value = v_email and source = 'reader';
    update public.heraldo_subscribers set unsubscribed_at = null, lifecycle_stage = 'reactivated' where id = v_reader and unsubscribed_at is not null;
  end if;
  if (p_choices ->> 'confirm')::boolean then
    delete from app.heraldo_unconfirmed where subscriber_id = v_reader;
    update public.heraldo_audience_subscribers set confirmed_at = now()
    where subscriber_id = v_reader and confirmed_at is null and audience_id = (select mailing_id from public.mail_letters where id = p_letter_id);
  end if;
  if p_choices ? 'frequency' or p_choices ? 'categories' or p_choices ? 'email_enabled' then
    insert into public.heraldo_subscriber_preferences as p (subscriber_id, workspace_id, email_enabled, sms_enabled, push_enabled, frequency, categories)
    select v_reader, v_workspace, coalesce((p_choices ->> 'email_enabled')::boolean, true), coalesce((p_choices ->> 'sms_enabled')::boolean, true),
      coalesce((p_choices ->> 'push_enabled')::boolean, true), p_choices ->> 'frequency',
      case when jsonb_typeof(p_choices -> 'categories') = 'array' then array(select jsonb_array_elements_text(p_choices -> 'categories')) end
    where v_reader is not null
    on conflict (subscriber_id) do update set email_enabled = excluded.email_enabled, sms_enabled = excluded.sms_enabled,
      push_enabled = excluded.push_enabled, frequency = excluded.frequency, categories = excluded.categories, updated_at = now();
  end if;
end $$;

select app.offer('public.heraldo_save_choices(uuid,jsonb)', 'service_role');

create or replace function public.heraldo_change_tag(p_workspace_id uuid, p_from text, p_to text default null) returns int
language plpgsql security definer set search_path = '' as $$
declare
  v_to constant text := nullif(trim(p_to), '');
  v_count int;
begin
  if p_workspace_id <> all (app.my_workspaces('editor')) then
    raise exception 'Only editors of this workspace can do that.' using errcode = '42501';
  end if;
  if v_to = p_from then return 0; end if;
  -- A tag by another name is no new one.
  perform set_config('app.quiet', 'true', true);
  if v_to is not null then
    update public.heraldo_subscribers set tags = array_replace(tags, p_from, v_to) || p_from
    where id in (select id from public.heraldo_subscribers where workspace_id = p_workspace_id and tags @> array[p_from] and v_to <> all (tags) limit 300);
    get diagnostics v_count = row_count;
    if v_count > 0 then return v_count; end if;
    perform app.heraldo_follow_tag(p_workspace_id, p_from, v_to);
  end if;
  update public.heraldo_subscribers set tags = array_remove(tags, p_from)
  where id in (select id from public.heraldo_subscribers where workspace_id = p_workspace_id and tags @> array[p_from] limit 300);
  get diagnostics v_count = row_count;
  return v_count;
end $$;

select app.offer('public.heraldo_change_tag(uuid,text,text)', 'authenticated');

create or replace function app.heraldo_follow_tag(p_workspace_id uuid, p_from text, p_to text) returns void
language sql security definer set search_path = '' as $$
  update public.heraldo_segments set conditions = app.heraldo_renamed(conditions, p_from, p_to)
  where workspace_id = p_workspace_id and conditions <> app.heraldo_renamed(conditions, p_from, p_to);
  update public.heraldo_dynamic_content_rules set condition_value = p_to
  where workspace_id = p_workspace_id and condition_field = 'tags' and lower(trim(condition_value)) = lower(p_from);
  update public.heraldo_engagement_rules set threshold = p_to
  where workspace_id = p_workspace_id and trigger_field = 'tags' and lower(trim(threshold)) = lower(p_from);
  update public.heraldo_engagement_rules set action_value = p_to
  where workspace_id = p_workspace_id and action_type in ('add_tag', 'remove_tag') and action_value = p_from;
  update public.heraldo_automations set
    trigger_config = trigger_config || (
      select coalesce(jsonb_object_agg(key, p_to), '{}') from jsonb_each_text(trigger_config) where key in ('tag', 'exit_tag') and trim(value) = p_from),
    nodes = (
      select coalesce(jsonb_agg(case when coalesce(asked ->> 'test', n ->> 'kind') in ('tag', 'add_tag', 'remove_tag') and trim(asked ->> 'value') = p_from
        then n || jsonb_build_object(case when n ? 'config' then 'config' else 'data' end, asked || jsonb_build_object('value', p_to)) else n end order by place), '[]')
      from jsonb_array_elements(nodes) with ordinality s (n, place), app.heraldo_asked(n) asked)
  where workspace_id = p_workspace_id and strpos(trigger_config::text || nodes::text, trim('"' from to_jsonb(p_from)::text)) > 0
$$;

create or replace function app.heraldo_renamed(p_filter jsonb, p_from text, p_to text) returns jsonb language plpgsql immutable set search_path = '' as $$
begin
  if p_filter ? 'groups' then
    return p_filter || jsonb_build_object('groups', (
      select coalesce(jsonb_agg(app.heraldo_renamed(g, p_from, p_to) order by place), '[]') from jsonb_array_elements(app.list(p_filter -> 'groups')) with ordinality t (g, place)));
  end if;
  return p_filter || jsonb_build_object('conditions', (
    select coalesce(jsonb_agg(case when c ->> 'field' = 'tags' and lower(trim(app.json_words(c -> 'value'))) = lower(p_from)
      then c || jsonb_build_object('value', p_to) else c end order by place), '[]')
    from jsonb_array_elements(app.list(p_filter -> 'conditions')) with ordinality t (c, place)));
end $$;

create or replace function app.heraldo_see_form(p_id uuid, p_visitor text) returns void
language plpgsql security definer set search_path = '' as $$
begin
  if app.heraldo_count_visit('form ' || p_id, p_visitor) <= 20 then update public.heraldo_forms set views = views + 1 where id = p_id; end if;
end $$;

create or replace function public.heraldo_open_page(p_code text, p_visitor text) returns jsonb
language plpgsql security definer set search_path = '' as $$
declare
  v_page public.heraldo_landing_pages;
  v_forms public.heraldo_forms[];
begin
  select * into v_page from public.heraldo_landing_pages where code = p_code and status = 'published';
  if not found then return null; end if;
  if app.heraldo_count_visit('page ' || v_page.id, p_visitor) <= 20 then update public.heraldo_landing_pages set views = views + 1 where id = v_page.id; end if;
  v_forms := array(
    select f from public.heraldo_forms f
    where f.workspace_id = v_page.workspace_id and f.status = 'published' and f.id::text in (select c ->> 'form_id' from jsonb_array_elements(v_page.contents) c));
  perform app.heraldo_see_form((f).id, p_visitor) from unnest(v_forms) f;
  return jsonb_build_object('name', v_page.name, 'code', v_page.code, 'sections', v_page.sections::jsonb, 'contents', v_page.contents,
    'forms', (select coalesce(jsonb_agg(app.heraldo_form_for_visitors(f)), '[]') from unnest(v_forms) f));
end $$;

select app.offer('public.heraldo_open_page(text,text)', 'service_role');
set check_function_bodies = on;
-- End of the functions.

create trigger keep_unconfirmed after delete on public.heraldo_audience_subscribers
  referencing old table as gone for each statement execute function app.heraldo_keep_unconfirmed();
create trigger keep_used before delete on public.heraldo_segments for each row when (current_user = 'authenticated') execute function app.heraldo_keep_used();
create trigger keep_used before delete on public.heraldo_audiences for each row when (current_user = 'authenticated') execute function app.heraldo_keep_used();
create trigger keep_used before delete on public.heraldo_forms for each row when (current_user = 'authenticated') execute function app.heraldo_keep_used();
