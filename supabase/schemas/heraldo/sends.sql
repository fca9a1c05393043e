-- Writes down the next readers whom a job is for, in the order of their ids, and says whether there may be others.
-- What changes in a segment or an audience after that changes nobody's mail.
create or replace function app.heraldo_settle_readers(p_job public.heraldo_send_jobs, p_campaign public.heraldo_campaigns) returns boolean
language plpgsql security definer set search_path = '' as $$
declare
  v_part uuid[];
  v_found uuid[];
begin
  execute format('select array_agg(id order by id) from (%s and r.id > $2 order by r.id limit 1000) r', app.heraldo_source(p_campaign))
    into v_part using p_campaign.workspace_id, p_job.last_subscriber;
  if v_part is null then return false; end if;
  execute format('select array_agg(r.id order by r.id) from public.heraldo_subscribers r where r.id = any ($1) and %s and %s
    and (select s.id from public.heraldo_sends s where s.campaign_id = $2 and lower(s.email) = lower(r.email) limit 1) is null',
    app.heraldo_reached_sql(p_campaign), app.heraldo_meant_sql(p_campaign)) into v_found using v_part, p_campaign.id;
  insert into app.heraldo_recipients (job_id, last_id, reader_ids)
  select p_job.id, v_found[cardinality(v_found)], v_found where v_found is not null;
  update public.heraldo_send_jobs set last_subscriber = v_part[cardinality(v_part)],
    total_recipients = total_recipients + coalesce(cardinality(v_found), 0) where id = p_job.id;
  return true;
end $$;

-- What a job says while its readers wait for another day. Letters that were on their way by then don't take it back.
create or replace function app.heraldo_waits(p_is_paused boolean) returns text language sql immutable set search_path = '' as $$
  select case when p_is_paused then 'The warm-up of its domain is paused. The others get it once that goes on.'
    else 'The limit for a day is reached. The others get it as soon as there is room again.' end
$$;

-- The next letters of a campaign, to those of its readers who can still be reached. True while there are others.
create or replace function app.heraldo_more(p_job_id uuid, p_most int) returns boolean
language plpgsql security definer set search_path = '' as $$
declare
  v_job public.heraldo_send_jobs;
  v_campaign public.heraldo_campaigns;
  v_reached text;
  v_part uuid[];
  v_found uuid[];
  v_last uuid;
  v_tried uuid[];
  v_written int;
  v_top constant uuid := '00000000-0000-0000-0000-000000000000';
begin
  select * into strict v_job from public.heraldo_send_jobs where id = p_job_id for update;
  select * into strict v_campaign from public.heraldo_campaigns where id = v_job.campaign_id;
  if p_most = 0 then
    update public.heraldo_send_jobs set error_message = app.heraldo_waits(exists (
      select from public.mailings m join public.mail_senders s on s.workspace_id = m.workspace_id and s.address = app.sending_domain(m.workspace_id, m.from_email)
      where m.id = p_job_id and s.per_day = 0)) where id = p_job_id;
    return true;
  elsif v_job.error_message in (app.heraldo_waits(true), app.heraldo_waits(false)) then
    update public.heraldo_send_jobs set error_message = null where id = p_job_id;
  end if;
  v_reached := app.heraldo_reached_sql(v_campaign);
  select array_agg(v.id order by variant_label) into v_tried
  from public.heraldo_ab_variants v join public.heraldo_ab_tests t on t.id = v.test_id where t.job_id = p_job_id;
  if v_job.test_left > 0 then
    p_most := least(p_most, v_job.test_left);
  elsif v_job.waves <> '{0}' then
    v_reached := v_reached || format(' and r.engagement_score >= %s', v_job.waves[1]);
  end if;
  if v_tried is not null or v_job.waves <> '{0}' then
    -- The list is gone through several times.
    v_reached := v_reached || format(' and (select min(s.id::text) from public.heraldo_sends s where s.campaign_id = %L and lower(s.email) = lower(r.email)) is null', v_campaign.id);
  end if;

  -- A row of the list is looked at in one go, also when few of it are meant.
  select array(select id from unnest(reader_ids) id where id > v_job.last_subscriber) into v_part
  from app.heraldo_recipients where job_id = p_job_id and last_id > v_job.last_subscriber order by last_id limit 1;
  if v_part is not null then
    execute format('select array(select r.id from public.heraldo_subscribers r where r.id = any ($1) and %s order by r.id limit $2)', v_reached)
      into v_found using v_part, p_most;
    v_last := case when cardinality(v_found) = p_most then v_found[p_most] else (select id from unnest(v_part) id order by id desc limit 1) end;
    update public.heraldo_send_jobs set last_subscriber = v_last where id = p_job_id;
  end if;

  with send as (
    insert into public.heraldo_sends (workspace_id, campaign_id, subscriber_id, email, variant_id)
    select workspace_id, v_campaign.id, id, email,
      -- Each subject line in turn. The list's order says nothing about its readers.
      case when v_job.test_left > 0 then v_tried[1 + (12000000 - v_job.test_left + row_number() over (order by id)) % array_length(v_tried, 1)] end
    from public.heraldo_subscribers where id = any (v_found)
    on conflict do nothing returning id, subscriber_id, variant_id
  ), letter as (
    insert into public.mail_letters (id, mailing_id, email, fields)
    select send.id, coalesce(send.variant_id, chosen.id, p_job_id), reader.email, app.heraldo_fields(reader, v_job.rules)
    from send join public.heraldo_subscribers reader on reader.id = send.subscriber_id
    left join public.heraldo_ab_variants chosen on chosen.id = any (v_tried) and chosen.is_chosen
    returning 1
  )
  select count(*) into v_written from letter;

  if v_job.test_left > 0 then
    update public.heraldo_send_jobs set test_left = test_left - v_written where id = p_job_id;
    if v_written = v_job.test_left or v_last is null and v_job.has_turned then
      perform app.heraldo_await_winner(p_job_id);
      return false;
    elsif v_last is null then
      update public.heraldo_send_jobs set has_turned = true, last_subscriber = v_top where id = p_job_id;
    end if;
    return true;
  elsif v_last is null and array_length(v_job.waves, 1) > 1 then
    update public.heraldo_send_jobs set waves = waves[2:], last_subscriber = v_top where id = p_job_id;
    return true;
  end if;
  if v_last is null then perform app.heraldo_finish(p_job_id, false); end if;
  return v_last is not null;
end $$;

-- Where a campaign's readers are looked for.
create or replace function app.heraldo_source(p_campaign public.heraldo_campaigns) returns text
language sql immutable set search_path = '' as $$
  select case when p_campaign.audience_id is null then 'select r.* from public.heraldo_subscribers r where r.workspace_id = $1'
    else format('select r.* from public.heraldo_audience_subscribers a join public.heraldo_subscribers r on r.id = a.subscriber_id
      where a.audience_id = %L and a.confirmed_at is not null and r.workspace_id = $1', p_campaign.audience_id) end
$$;

-- Who of them can be reached, by their own choices too. Whoever came in with a list that asks first hears nothing
-- until they have confirmed it, or another list has them. Each question is a value for one reader, found by an index: as
-- joins, a few hundred addresses to leave out were compared with every reader, which took seconds.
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

-- Who of them a campaign is for, by its segment.
create or replace function app.heraldo_meant_sql(p_campaign public.heraldo_campaigns) returns text
language sql stable set search_path = '' as $$
  select coalesce((select app.filter_sql('public.heraldo_subscribers', conditions) from public.heraldo_segments where id = p_campaign.segment_id), 'true')
$$;

-- Tags of a campaign that are topics of the preference page: it goes to those who chose one of them.
create or replace function app.heraldo_topics_of(p_campaign public.heraldo_campaigns) returns text[]
language sql stable set search_path = '' as $$
  select coalesce(array_agg(topic), '{}')
  from public.heraldo_settings s, jsonb_array_elements(app.list(s.preference_sections)) section, jsonb_array_elements_text(app.list(section -> 'options')) topic
  where s.workspace_id = p_campaign.workspace_id and section ->> 'type' = 'topics' and topic = any (p_campaign.tags)
$$;

-- Whether a reader's own choices let a campaign through: its topic, and the least time between two mails.
create or replace function app.heraldo_wants(p public.heraldo_subscriber_preferences, p_topics text[]) returns boolean
language sql stable set search_path = '' as $$
  select p.email_enabled and (p.categories is null or p_topics = '{}' or p.categories && p_topics) and not exists (
    select from public.heraldo_sends where subscriber_id = p.subscriber_id
      and sent_at > now() - case
        when p.frequency ~* 'dai' then interval '20 hours' when p.frequency ~* 'week' then interval '6 days'
        when p.frequency ~* 'month' then interval '27 days' when p.frequency ~* 'important' then interval '60 days' else interval '0' end
  )
$$;

-- What a reader has in fields for days and numbers, as the workspace writes these. A number may be a year or a customer's, so
-- nothing parts its thousands.
create or replace function app.heraldo_written_fields(p_reader public.heraldo_subscribers) returns jsonb
language sql stable set search_path = '' as $$
  select coalesce(jsonb_object_agg(f.name, case f.field_type
    when 'date' then to_char(app.read_moment(value) at time zone 'UTC', case w.notation ->> 'date_format'
      when 'd MMM yyyy' then 'FMDD Mon YYYY' when 'MMM d, yyyy' then 'Mon FMDD, YYYY'
      else replace(upper(coalesce(w.notation ->> 'date_format', 'MM/dd/yyyy')), 'MMM', 'Mon') end)
    when 'number' then case when w.notation ->> 'number_format' like '%,56' then replace(value, '.', ',') else value end end), '{}')
  from public.heraldo_custom_fields f join public.workspaces w on w.id = f.workspace_id, lateral (select p_reader.custom_fields ->> f.name as value) v
  where f.workspace_id = p_reader.workspace_id and (
    f.field_type = 'date' and value ~ '^\d{4}-\d\d-\d\d$' and app.read_moment(value) is not null
    or f.field_type = 'number' and jsonb_typeof(p_reader.custom_fields -> f.name) = 'number')
$$;

-- What the names in double braces stand for in a reader's letter, and which text of each dynamic rule is theirs. The
-- rules are those of the job, as they were when it began.
create or replace function app.heraldo_fields(p_reader public.heraldo_subscribers, p_rules jsonb) returns jsonb
language plpgsql stable set search_path = '' as $$
declare
  -- "company" is who writes, unless the workspace keeps its readers' companies under that name.
  v_fields jsonb := coalesce((
      select jsonb_build_object('company', app.heraldo_company(workspace_id)) from public.heraldo_settings s where workspace_id = p_reader.workspace_id
        and not exists (select from public.heraldo_custom_fields where workspace_id = s.workspace_id and name = 'company')
    ), '{}') || p_reader.custom_fields || app.heraldo_written_fields(p_reader) || jsonb_strip_nulls(jsonb_build_object('email', p_reader.email,
    'first_name', p_reader.first_name, 'last_name', p_reader.last_name, 'phone', p_reader.phone));
  v_rule public.heraldo_dynamic_content_rules;
  v_holds boolean;
begin
  for v_rule in select * from jsonb_populate_recordset(null::public.heraldo_dynamic_content_rules, p_rules) loop
    execute format('select %s from (select ($1).*) r', app.condition_sql('public.heraldo_subscribers', jsonb_build_object(
      'field', v_rule.condition_field, 'operator', v_rule.condition_operator, 'value', v_rule.condition_value)))
      into v_holds using p_reader;
    v_fields := v_fields || jsonb_build_object('rule ' || v_rule.id,
      case when v_holds and v_rule.is_active then v_rule.match_content ->> 'text' else v_rule.default_content ->> 'text' end);
  end loop;
  return v_fields;
end $$;

-- Mails a newsletter to those who try it, from the sender and with the links that its readers will get.
create or replace function public.heraldo_send_test(p_workspace_id uuid, p_mailing jsonb, p_to text[], p_fields jsonb) returns void
language sql security definer set search_path = '' as $$
  with mailing as (
    insert into public.mailings (workspace_id, app, is_automatic, is_followed, from_name, from_email, reply_to, subject, html, footer, pictures)
    select p_workspace_id, 'heraldo-test', true, true, from_name, from_email, reply_to, subject, html, footer, pictures
    from jsonb_populate_record(null::public.mailings, p_mailing) returning id
  )
  insert into public.mail_letters (mailing_id, email, fields)
  select id, email, p_fields || jsonb_build_object('email', email) from mailing, unnest(p_to) email;
  select public.wake_mail();
$$;
select app.offer('public.heraldo_send_test(uuid,jsonb,text[],jsonb)', 'service_role');

-- Ends a job once its last letter has been answered for.
create or replace function app.heraldo_finish(p_job_id uuid, p_has_more boolean) returns void
language plpgsql security definer set search_path = '' as $$
declare v_job public.heraldo_send_jobs;
begin
  if p_has_more or exists (select from public.mail_letters where mailing_id = any (app.heraldo_mailings(p_job_id)) and status in ('waiting', 'sending'))
    or exists (select from public.heraldo_ab_tests where job_id = p_job_id and status in ('running', 'paused')) then return; end if;
  update public.heraldo_send_jobs set status = 'completed', completed_at = now(), total_recipients = processed, error_message = null
  where id = p_job_id and status = 'sending' returning * into v_job;
  if not found then return; end if;
  update public.mailings set status = 'ended', has_more = false where id = any (app.heraldo_mailings(p_job_id));
  delete from app.heraldo_recipients where job_id = p_job_id;
  update public.heraldo_campaigns set status = 'sent', sent_at = coalesce(sent_at, now()) where id = v_job.campaign_id;
  perform app.heraldo_tell(v_job.campaign_id, v_job.created_by, 'sent', 'Campaign sent',
    format('%s of %s readers got it.', v_job.sent, v_job.processed));
  perform app.tell_webhooks('heraldo', v_job.workspace_id, 'campaign.sent', jsonb_build_object('campaign', jsonb_build_object('id', id, 'name', name), 'sent', v_job.sent))
  from public.heraldo_campaigns where id = v_job.campaign_id;
end $$;

-- Tells of a campaign: everyone who wants to hear how sending went, the one person whom a review concerns, and the
-- workspace's feed.
create or replace function app.heraldo_tell(p_campaign_id uuid, p_user_id uuid, p_kind text, p_title text, p_detail text) returns void
language sql security definer set search_path = '' as $$
  select app.heraldo_notify(workspace_id, 'campaign_' || p_kind, format('%s: %s', p_title, name), p_detail, id)
  from public.heraldo_campaigns where id = p_campaign_id and p_kind <> 'review';
  insert into public.heraldo_notifications (user_id, workspace_id, kind, title, detail, campaign_id)
  select p_user_id, workspace_id, p_kind, format('%s: %s', p_title, name), p_detail, id
  from public.heraldo_campaigns where id = p_campaign_id and p_kind = 'review' and p_user_id is not null;
  insert into public.heraldo_activity_feed (workspace_id, event_type, campaign_name, detail)
  select workspace_id, p_kind, name, coalesce(p_detail, p_title) from public.heraldo_campaigns where id = p_campaign_id;
$$;

create or replace function app.half_hour(p_at timestamptz) returns timestamptz language sql immutable set search_path = '' as $$
  select date_bin('30 minutes', p_at, '2000-01-01 00:00Z')
$$;

-- What became of letters. Each stamp on a send moves the counts in the same transaction, so that no view ever
-- has to count a million sends.
create or replace function app.heraldo_told(p_events jsonb) returns void
language plpgsql security definer set search_path = '' as $$
declare v record;
begin
  for v in
    with event as (
      select (e ->> 'id')::uuid as id, e ->> 'event' as event, least(coalesce((e ->> 'at')::timestamptz, now()), now()) as at, e
      from jsonb_array_elements(p_events) e
    ), leaving as (
      -- By however many old mails somebody says so, they leave once, until they come back.
      select distinct on (coalesce(s.subscriber_id, s.id)) s.id from event join public.heraldo_sends s on s.id = event.id
      where event = 'left' and not exists (
        select from public.heraldo_sends other join public.heraldo_subscribers r on r.id = other.subscriber_id
        where other.subscriber_id = s.subscriber_id and other.id <> s.id and other.unsubscribed_at is not null and r.unsubscribed_at < now())
      order by coalesce(s.subscriber_id, s.id), at
    ), known as (
      select event.*, s.sent_at as before_sent, s.delivered_at as before_delivered, s.opened_at as before_opened,
        s.clicked_at as before_clicked, s.bounced_at as before_bounced, s.unsubscribed_at as before_left, s.complained_at as before_complained,
        s.status as before_status
      from event join public.heraldo_sends s on s.id = event.id where event <> 'left' or s.id in (select id from leaving)
    ), stamped as (
      update public.heraldo_sends s set
        status = case when event in ('sent', 'failed', 'uncertain', 'dropped', 'bounced') then event else status end,
        -- A quick reader is noted before the mail server's own answer, and proves it.
        sent_at = coalesce(s.sent_at, case when event in ('sent', 'opened', 'clicked', 'left', 'complained') or event = 'failed' and e ? 'bounce' then at end),
        delivered_at = case when event = 'sent' or s.sent_at is null and event in ('opened', 'clicked', 'left', 'complained') then at
          when event <> 'bounced' then s.delivered_at end,
        -- Many read without pictures, and who clicks has read it.
        opened_at = coalesce(s.opened_at, case when event in ('opened', 'clicked') then at end),
        clicked_at = coalesce(s.clicked_at, case when event = 'clicked' then at end),
        bounced_at = coalesce(s.bounced_at, case when event in ('bounced', 'failed') and e ? 'bounce' then at end),
        bounce_type = coalesce(s.bounce_type, case when event in ('bounced', 'failed') then e ->> 'bounce' end),
        unsubscribed_at = coalesce(s.unsubscribed_at, case when event = 'left' then at end),
        left_by = coalesce(s.left_by, case when event = 'left' then e ->> 'by' end),
        complained_at = coalesce(s.complained_at, case when event = 'complained' then at end),
        error_message = coalesce(e ->> 'error', s.error_message)
      from known where s.id = known.id
      returning s.*, known.event, known.at, known.e, before_sent, before_delivered, before_opened, before_clicked, before_bounced, before_left, before_complained, before_status
    ), counted as (
      insert into public.heraldo_counts as c
        (campaign_id, workspace_id, at, sent, delivered, opened, clicked, bounced, hard_bounced, unsubscribed, complained, opens, clicks, opens_ahead)
      select campaign_id, workspace_id, at, sum(sent), sum(delivered), sum(opened), sum(clicked), sum(bounced), sum(hard), sum(gone), sum(complained), sum(opens), sum(clicks), sum(ahead)
      from (
        select campaign_id, workspace_id, app.half_hour(sent_at) as at,
          (before_sent is null)::int as sent, (delivered_at is not null)::int - (before_delivered is not null)::int as delivered,
          -- Some open a mail before the sender has said that it went out. With that, it is counted.
          (opened_at is not null and (before_opened is null or before_sent is null))::int as opened,
          (clicked_at is not null and (before_clicked is null or before_sent is null))::int as clicked,
          (bounced_at is not null and (before_bounced is null or before_sent is null))::int as bounced,
          (bounced_at is not null and (before_bounced is null or before_sent is null) and bounce_type = 'hard')::int as hard,
          (unsubscribed_at is not null and (before_left is null or before_sent is null))::int as gone,
          (complained_at is not null and (before_complained is null or before_sent is null))::int as complained,
          0 as opens, 0 as clicks, 0 as ahead
        from stamped where sent_at is not null
        union all
        select campaign_id, workspace_id, app.half_hour(at), 0, 0, 0, 0, 0, 0, 0, 0,
          (before_opened is null)::int, (event = 'clicked' and before_clicked is null)::int, (before_opened is null and e ? 'ahead')::int
        from stamped where event in ('opened', 'clicked')
      ) change group by 1, 2, 3
      on conflict (campaign_id, at) do update set sent = c.sent + excluded.sent, delivered = c.delivered + excluded.delivered,
        opened = c.opened + excluded.opened, clicked = c.clicked + excluded.clicked, bounced = c.bounced + excluded.bounced,
        hard_bounced = c.hard_bounced + excluded.hard_bounced, unsubscribed = c.unsubscribed + excluded.unsubscribed,
        complained = c.complained + excluded.complained, opens = c.opens + excluded.opens, clicks = c.clicks + excluded.clicks, opens_ahead = c.opens_ahead + excluded.opens_ahead
    ), spent as (
      -- A mail costs what it did when it was sent, whatever the next ones cost.
      insert into public.heraldo_costs as c (campaign_id, currency, workspace_id, mails, cost)
      select s.campaign_id, p.currency, p.workspace_id, count(*), count(*) * p.cost_per_mail
      from stamped s join public.heraldo_settings p on p.workspace_id = s.workspace_id
      where s.sent_at is not null and s.before_sent is null and p.cost_per_mail is not null group by s.campaign_id, p.workspace_id
      on conflict (campaign_id, currency) do update set mails = c.mails + excluded.mails, cost = c.cost + excluded.cost
    ), tried as (
      update public.heraldo_ab_variants a set sends = a.sends + t.sent, opens = a.opens + t.opened, clicks = a.clicks + t.clicked,
        bounces = a.bounces + t.bounced, unsubscribes = a.unsubscribes + t.gone
      from (
        select variant_id, count(*) filter (where sent_at is not null and before_sent is null) as sent,
          count(*) filter (where opened_at is not null and before_opened is null) as opened, count(*) filter (where clicked_at is not null and before_clicked is null) as clicked,
          count(*) filter (where bounced_at is not null and before_bounced is null) as bounced, count(*) filter (where unsubscribed_at is not null and before_left is null) as gone
        from stamped where variant_id is not null group by 1
      ) t where a.id = t.variant_id
    ), by_device as (
      insert into public.heraldo_device_counts as c (campaign_id, workspace_id, day, device, browser, country, opens, clicks)
      select campaign_id, workspace_id, (at at time zone app.workspace_zone(workspace_id))::date, coalesce(e ->> 'device', 'Unknown'), coalesce(e ->> 'browser', 'Unknown'), coalesce(e ->> 'country', ''),
        count(*) filter (where event = 'opened' or before_opened is null), count(*) filter (where event = 'clicked')
      from stamped where event in ('opened', 'clicked') group by 1, 2, 3, 4, 5, 6
      on conflict (campaign_id, day, device, browser, country) do update set opens = c.opens + excluded.opens, clicks = c.clicks + excluded.clicks
    ), opened as (
      insert into public.heraldo_open_events (workspace_id, campaign_id, subscriber_id, opened_at, device, browser, country)
      select workspace_id, campaign_id, subscriber_id, at, e ->> 'device', e ->> 'browser', e ->> 'country' from stamped
      where event = 'opened' or event = 'clicked' and before_opened is null
    ), clicked as (
      insert into public.heraldo_link_clicks (workspace_id, campaign_id, subscriber_id, url, clicked_at, device, browser, country)
      select workspace_id, campaign_id, subscriber_id, left(e ->> 'url', 2000), at, e ->> 'device', e ->> 'browser', e ->> 'country' from stamped where event = 'clicked'
    ), fed as (
      insert into public.heraldo_activity_feed (workspace_id, event_type, campaign_name, subscriber_email, detail, created_at)
      select s.workspace_id, case event when 'left' then 'unsubscribed' when 'failed' then 'bounced' else event end, c.name, s.email,
        case event when 'opened' then 'Opened it' when 'clicked' then 'Clicked ' || left(e ->> 'url', 200) when 'left' then 'Unsubscribed'
          when 'complained' then 'Reported it as spam' when 'replied' then 'Answered it' else coalesce(e ->> 'error', 'Could not be delivered') end, at
      from stamped s join public.heraldo_campaigns c on c.id = s.campaign_id
      where event in ('clicked', 'bounced', 'replied') or event = 'opened' and before_opened is null or event = 'failed' and e ? 'bounce'
        -- However often somebody presses it.
        or event = 'left' and before_left is null or event = 'complained' and before_complained is null
    ), left_behind as (
      insert into public.heraldo_send_errors as o (id, workspace_id, subscriber_email, campaign_name, error_type, error_message, severity)
      select s.id, s.workspace_id, s.email, c.name, case event when 'uncertain' then 'uncertain' else 'refused' end, coalesce(e ->> 'error', ''),
        case event when 'uncertain' then 'high' else 'medium' end
      from stamped s join public.heraldo_campaigns c on c.id = s.campaign_id
      where event = 'uncertain' or event = 'failed' and e ->> 'bounce' is distinct from 'hard'
      on conflict (id) do update set error_type = excluded.error_type, error_message = excluded.error_message,
        status = case when o.retry_count >= o.max_retries then 'failed' else 'pending' end
    ), mended as (
      update public.heraldo_send_errors o set status = 'resolved', resolved_at = now(),
        resolution = case s.event when 'sent' then 'It was sent after all.' else 'They had left by then.' end
      from stamped s where s.id = o.id and s.event in ('sent', 'dropped')
    ), reader as (
      update public.heraldo_subscribers r set
        unsubscribed_at = case when event in ('left', 'complained') then coalesce(r.unsubscribed_at, at) else r.unsubscribed_at end,
        lifecycle_stage = case event when 'complained' then 'churned' else r.lifecycle_stage end,
        -- A mailbox that was full takes mail again.
        bounce_type = coalesce(case when event in ('bounced', 'failed') then s.e ->> 'bounce' end, case when event in ('left', 'complained') then r.bounce_type end)
      from stamped s where r.id = s.subscriber_id and (event in ('left', 'complained') or event in ('bounced', 'failed') and s.e ? 'bounce'
        or event in ('sent', 'opened', 'clicked') and r.bounce_type = 'soft' and s.bounced_at is null)
    )
    select app.heraldo_job_of(l.mailing_id) as job_id,
      count(*) filter (where s.event in ('sent', 'failed', 'uncertain', 'dropped') and s.before_status = 'waiting') as processed,
      count(*) filter (where s.event = 'sent') as sent,
      -- One that was sent again is no longer among them.
      count(*) filter (where s.event in ('failed', 'uncertain'))
        - count(*) filter (where s.event in ('sent', 'failed', 'uncertain', 'dropped') and s.before_status in ('failed', 'uncertain')) as failed,
      count(*) filter (where s.bounced_at is not null and s.before_bounced is null) as bounced,
      bool_or(s.event = 'complained') as complained, min(s.e ->> 'error') filter (where s.event = 'held') as trouble, bool_or(s.event = 'sent') as flows
    from stamped s join public.mail_letters l on l.id = s.id group by 1
  loop
    update public.heraldo_send_jobs set processed = processed + v.processed, sent = sent + v.sent, failed = failed + v.failed, bounced = bounced + v.bounced,
      error_message = case when v.trouble is not null then 'The mail server can''t be reached at the moment. This goes on by itself. ' || v.trouble
        when v.flows and error_message not in (app.heraldo_waits(true), app.heraldo_waits(false)) then null else error_message end
    where id = v.job_id and ((v.processed, v.sent, v.failed, v.bounced) <> (0, 0, 0, 0) or v.trouble is not null);
    perform app.heraldo_finish(v.job_id, (select has_more from public.mailings where id = v.job_id));
    -- A young domain is looked after at once, before it is known for this.
    if v.bounced > 0 or v.complained then
      perform app.heraldo_watch_domains(workspace_id) from public.heraldo_send_jobs where id = v.job_id;
    end if;
  end loop;
end $$;

-- Sends a letter again that may not have arrived, because somebody asks for it.
create or replace function public.heraldo_retry_sends(p_ids uuid[]) returns int
language plpgsql security definer set search_path = '' as $$
declare
  v_error public.heraldo_send_errors;
  v_count int := 0;
begin
  for v_error in
    select * from public.heraldo_send_errors
    where id = any (p_ids) and workspace_id = any (app.my_workspaces('editor')) and status in ('pending', 'failed') order by id for update
  loop
    if v_error.retry_count >= v_error.max_retries then continue; end if;
    update public.mail_letters l set status = 'waiting', due_at = now(), attempts = 0, error = null, fields = coalesce(l.fields, (
      select app.heraldo_fields(r, coalesce(j.rules, app.heraldo_rules_of(c))) from public.heraldo_sends s join public.heraldo_subscribers r on r.id = s.subscriber_id
      join public.heraldo_campaigns c on c.id = s.campaign_id left join public.heraldo_send_jobs j on j.id = app.heraldo_job_of(l.mailing_id) where s.id = l.id))
    where l.id = v_error.id and l.status in ('uncertain', 'failed');
    continue when not found;
    update public.mailings set status = 'active' where status = 'ended' and id = (select mailing_id from public.mail_letters where id = v_error.id);
    update public.heraldo_send_errors set status = 'retrying', retry_count = retry_count + 1, last_retry_at = now() where id = v_error.id;
    v_count := v_count + 1;
  end loop;
  if v_count = 0 then
    raise exception 'Nothing was sent again: each letter has a limit of retries.' using errcode = 'PT409';
  end if;
  perform public.wake_mail();
  return v_count;
end $$;
select app.offer('public.heraldo_retry_sends(uuid[])', 'authenticated');
