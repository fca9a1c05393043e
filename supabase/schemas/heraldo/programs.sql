-- Whether any program listens for one of these events.
create or replace function app.heraldo_hears(p_workspace_id uuid, p_events text[]) returns boolean
language sql stable security definer set search_path = '' as $$
  select exists (select from public.heraldo_webhook_endpoints where workspace_id = p_workspace_id and is_active and events && p_events)
$$;

-- Tells programs what happened to readers, one message for each. Names of one event are told under whichever was chosen.
create or replace function app.heraldo_tell_readers(p_workspace_id uuid, p_events text[], p_ids uuid[], p_more jsonb default '{}') returns void
language plpgsql security definer set search_path = '' as $$
declare v_told jsonb[];
begin
  if not app.heraldo_hears(p_workspace_id, p_events) or app.is_quiet() then return; end if;
  v_told := array(
    select jsonb_build_object('subscriber', jsonb_build_object('id', id, 'email', email, 'first_name', first_name, 'last_name', last_name, 'tags', tags)) || p_more
    from public.heraldo_subscribers where id = any (p_ids));
  perform app.queue_deliveries('heraldo', p_workspace_id, w.id, event, v_told)
  from public.heraldo_webhook_endpoints w, unnest(p_events) event where w.workspace_id = p_workspace_id and w.is_active and event = any (w.events);
end $$;

-- Writes down how an attempt to reach an endpoint went.
create or replace function app.heraldo_log_attempt(p_delivery public.webhook_deliveries, p_attempt jsonb) returns void
language sql security definer set search_path = '' as $$
  delete from public.heraldo_webhook_logs where webhook_id = p_delivery.webhook_id and created_at < now() - interval '30 days';
  insert into public.heraldo_webhook_logs (workspace_id, webhook_id, event_type, request_url, request_headers, request_body,
    response_status, response_body, response_time_ms, status, attempt_number, error_message)
  select p_delivery.workspace_id, p_delivery.webhook_id, p_delivery.event, request_url, coalesce(request_headers, '{}'), request_body,
    response_status, left(response_body, 2000), response_time_ms, a.status, p_delivery.attempts, error_message
  from jsonb_populate_record(null::public.heraldo_webhook_logs, p_attempt) a
  where exists (select from public.heraldo_webhook_endpoints where id = p_delivery.webhook_id)
$$;

-- ---------------------------------------------------------------- what happens to readers

create or replace function app.heraldo_readers_came() returns trigger language plpgsql security definer set search_path = '' as $$
declare v record;
begin
  -- Some bought before they became readers.
  update public.heraldo_events e set subscriber_id = r.id from after r
  where e.workspace_id = r.workspace_id and e.email = lower(r.email) and e.subscriber_id is null;
  for v in select workspace_id, array_agg(id) as ids from after group by 1 loop
    perform app.heraldo_tell_readers(v.workspace_id, '{subscriber.created}', v.ids);
    perform app.heraldo_start(v.workspace_id, 'subscriber', null, v.ids);
  end loop;
  for v in select workspace_id, tag, array_agg(id) as ids from after, unnest(tags) tag group by 1, 2 loop
    perform app.heraldo_start(v.workspace_id, 'tag', v.tag, v.ids);
  end loop;
  return null;
end $$;

create or replace function app.heraldo_readers_changed() returns trigger language plpgsql security definer set search_path = '' as $$
declare
  v record;
  -- An import, or a tag that gets another name.
  v_is_quiet constant boolean := app.is_quiet();
begin
  for v in
    select n.workspace_id, array_agg(n.id) as ids from before o join after n on n.id = o.id
    where o.unsubscribed_at is null and n.unsubscribed_at is not null group by 1
  loop
    perform app.heraldo_leave_for(v.workspace_id, v.ids, 'left');
    perform app.heraldo_tell_readers(v.workspace_id, '{subscriber.unsubscribed}', v.ids);
    perform app.heraldo_notify(v.workspace_id, 'subscriber_unsubscribed', '%s unsubscribed', null, null, array_length(v.ids, 1));
  end loop;
  if v_is_quiet then return null; end if;

  for v in
    select workspace_id, tag, is_added, array_agg(id) as ids from (
      select n.workspace_id, n.id, tag, true as is_added from before o join after n on n.id = o.id, unnest(n.tags) tag where o.tags <> n.tags and tag <> all (o.tags)
      union all
      select n.workspace_id, n.id, tag, false from before o join after n on n.id = o.id, unnest(o.tags) tag where o.tags <> n.tags and tag <> all (n.tags)
    ) change group by 1, 2, 3
  loop
    if v.is_added then
      perform app.heraldo_tell_readers(v.workspace_id, '{tag.added,subscriber.tag_added}', v.ids, jsonb_build_object('tag', v.tag));
      perform app.heraldo_start(v.workspace_id, 'tag', v.tag, v.ids);
    else
      perform app.heraldo_tell_readers(v.workspace_id, '{tag.removed}', v.ids, jsonb_build_object('tag', v.tag));
      perform app.heraldo_leave_for(v.workspace_id, v.ids, 'tag_removed', v.tag);
    end if;
  end loop;

  for v in
    select n.workspace_id, array_agg(n.id) as ids from before o join after n on n.id = o.id
    where (o.email, o.first_name, o.last_name, o.phone, o.custom_fields) is distinct from (n.email, n.first_name, n.last_name, n.phone, n.custom_fields) group by 1
  loop
    perform app.heraldo_tell_readers(v.workspace_id, '{subscriber.updated}', v.ids);
  end loop;
  return null;
end $$;

-- Readers who joined an audience for good: at once, or by confirming that they want it.
create or replace function app.heraldo_readers_joined() returns trigger language plpgsql security definer set search_path = '' as $$
declare
  v record;
  v_automation uuid;
begin
  if tg_op = 'UPDATE' then
    for v in
      select n.workspace_id, n.audience_id, n.form_id, array_agg(n.subscriber_id) as ids
      from before o join after n on (n.audience_id, n.subscriber_id) = (o.audience_id, o.subscriber_id)
      where o.confirmed_at is null and n.confirmed_at is not null group by 1, 2, 3
    loop
      perform app.heraldo_welcome(v.workspace_id, v.audience_id, v.form_id, v.ids);
      -- What they had come into already may begin now.
      for v_automation in
        update public.heraldo_automation_contacts set due_at = now()
        where subscriber_id = any (v.ids) and status = 'waiting' and due_at is null returning automation_id
      loop
        perform app.heraldo_wake(v_automation, now());
      end loop;
    end loop;
  else
    for v in select workspace_id, audience_id, form_id, array_agg(subscriber_id) as ids from after where confirmed_at is not null group by 1, 2, 3 loop
      perform app.heraldo_welcome(v.workspace_id, v.audience_id, v.form_id, v.ids);
    end loop;
  end if;
  return null;
end $$;

create or replace function app.heraldo_welcome(p_workspace_id uuid, p_audience_id uuid, p_form_id uuid, p_ids uuid[]) returns void
language plpgsql security definer set search_path = '' as $$
begin
  delete from app.heraldo_unconfirmed where subscriber_id = any (p_ids);
  perform app.heraldo_start(p_workspace_id, 'subscriber', p_audience_id::text, p_ids);
  if p_form_id is not null then perform app.heraldo_start(p_workspace_id, 'form', p_form_id::text, p_ids); end if;
end $$;

-- What readers did with their mails, for the programs that listen.
create or replace function app.heraldo_sends_changed() returns trigger language plpgsql security definer set search_path = '' as $$
declare v record;
begin
  for v in
    select n.workspace_id, event, n.campaign_id, c.name, array_agg(n.subscriber_id) as ids
    from before o join after n on n.id = o.id join public.heraldo_campaigns c on c.id = n.campaign_id, lateral (values
      ('campaign.opened', o.opened_at is null and n.opened_at is not null), ('campaign.clicked', o.clicked_at is null and n.clicked_at is not null),
      ('campaign.bounced', o.bounced_at is null and n.bounced_at is not null)) t (event, is_new)
    where is_new group by 1, 2, 3, 4
  loop
    perform app.heraldo_tell_readers(v.workspace_id, array[v.event], v.ids, jsonb_build_object('campaign', jsonb_build_object('id', v.campaign_id, 'name', v.name)));
  end loop;
  return null;
end $$;

-- ---------------------------------------------------------------- what programs do by key

-- Adds a reader, or completes one who is known. Whoever left stays away until they come back themselves.
create or replace function public.heraldo_add_reader(p_workspace_id uuid, p_reader jsonb, p_audience_id uuid default null) returns public.heraldo_subscribers
language plpgsql security definer set search_path = '' as $$
declare
  v_new constant public.heraldo_subscribers := jsonb_populate_record(null::public.heraldo_subscribers, p_reader);
  v_reader public.heraldo_subscribers;
  v_audience public.heraldo_audiences;
begin
  if p_audience_id is not null then
    select * into v_audience from public.heraldo_audiences where id = p_audience_id and workspace_id = p_workspace_id;
    if not found then raise exception 'There is no such audience.' using errcode = 'PT422'; end if;
  end if;
  select * into v_reader from public.heraldo_subscribers where workspace_id = p_workspace_id and lower(email) = lower(trim(v_new.email)) limit 1 for update;
  if found then
    update public.heraldo_subscribers set first_name = coalesce(v_new.first_name, first_name), last_name = coalesce(v_new.last_name, last_name),
      phone = coalesce(v_new.phone, phone), tags = tags || array(select t from unnest(v_new.tags) t where t <> all (tags)),
      custom_fields = custom_fields || coalesce(v_new.custom_fields, '{}')
    where id = v_reader.id returning * into v_reader;
  else
    insert into public.heraldo_subscribers (workspace_id, email, first_name, last_name, phone, tags, custom_fields, source)
    values (p_workspace_id, lower(trim(v_new.email)), v_new.first_name, v_new.last_name, v_new.phone, coalesce(v_new.tags, '{}'), coalesce(v_new.custom_fields, '{}'), 'api')
    on conflict do nothing returning * into v_reader;
    -- Added by another call at the same moment.
    if v_reader.id is null then return public.heraldo_add_reader(p_workspace_id, p_reader, p_audience_id); end if;
  end if;
  if v_audience.id is not null then perform app.heraldo_join(v_audience, array[v_reader.id]); end if;
  return v_reader;
end $$;
select app.offer('public.heraldo_add_reader(uuid,jsonb,uuid)', 'service_role');

-- Writes a draft, or changes one, within the same bounds as people do.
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

create or replace function public.heraldo_send_by_key(p_workspace_id uuid, p_campaign_id uuid, p_at timestamptz default null) returns public.heraldo_send_jobs
language plpgsql security definer set search_path = '' as $$
begin
  if not exists (select from public.heraldo_campaigns where id = p_campaign_id and workspace_id = p_workspace_id) then
    raise exception 'There is no such campaign.' using errcode = 'PT404';
  end if;
  return app.heraldo_start_sending(p_campaign_id, p_at);
end $$;
select app.offer('public.heraldo_send_by_key(uuid,uuid,timestamp with time zone)', 'service_role');
