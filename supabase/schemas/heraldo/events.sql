-- What campaigns earned, by currency: the amounts that programs reported, without what was refunded of them. Those of no
-- campaign stand under null. What was refunded whole is no purchase.
create or replace function public.heraldo_revenue(p_workspace_id uuid, p_from timestamptz default null, p_to timestamptz default null)
returns table (campaign_id uuid, currency text, amount numeric, purchases int) language sql stable set search_path = '' as $$
  select e.campaign_id, e.currency, sum(e.amount - e.refunded), (count(*) filter (where e.amount > e.refunded))::int
  from public.heraldo_events e
  where e.workspace_id = p_workspace_id and e.amount > 0 and (p_from is null or e.occurred_at >= p_from) and (p_to is null or e.occurred_at < p_to)
  group by 1, 2 order by 3 desc
$$;
select app.offer('public.heraldo_revenue(uuid,timestamp with time zone,timestamp with time zone)', 'authenticated');

-- The kinds of events with what came in of each, and how many automations wait for it.
create or replace function public.heraldo_event_figures(p_workspace_id uuid)
returns table (key text, total int, last_at timestamptz, automations int) language sql stable set search_path = '' as $$
  select c.key, coalesce(e.total, 0), e.last_at, (
    select count(*)::int from public.heraldo_automations a
    where a.workspace_id = p_workspace_id and (c.key in (a.trigger_config ->> 'event', a.trigger_config ->> 'goal') or jsonb_path_exists(a.nodes,
      '$[*] ? (@.kind == "event" && @.config.value == $key || @.data.test == "event" && @.data.value == $key)', jsonb_build_object('key', c.key)))
  )
  from public.heraldo_custom_events c left join (
    select key, count(*)::int as total, max(occurred_at) as last_at from public.heraldo_events where workspace_id = p_workspace_id group by 1
  ) e on e.key = c.key
  where c.workspace_id = p_workspace_id
$$;
select app.offer('public.heraldo_event_figures(uuid)', 'authenticated');

-- Takes a buyer's refunds off their purchases in a currency, anew with each that is reported, so that it comes to the same in
-- whichever order they arrive: off the one that it pays back exactly, else off the latest with so much left, else off as
-- many as it takes. One that is reported before its purchase waits for it, for a day.
create or replace function app.heraldo_settle_refunds(p_event public.heraldo_events) returns void
language plpgsql security definer set search_path = '' as $$
declare
  v_own uuid[];
  v_refund public.heraldo_events;
  v_bought public.heraldo_events;
  v_left numeric;
begin
  -- Two at once must not take back the same purchase.
  perform pg_advisory_xact_lock(hashtext('refund ' || p_event.workspace_id || p_event.email));
  v_own := array(
    select id from public.heraldo_events where workspace_id = p_event.workspace_id and currency = p_event.currency and subscriber_id = p_event.subscriber_id
    union
    select id from public.heraldo_events where workspace_id = p_event.workspace_id and currency = p_event.currency and subscriber_id is null and email = p_event.email);
  update public.heraldo_events set refunded = 0 where id = any (v_own) and refunded > 0;
  for v_refund in select * from public.heraldo_events where id = any (v_own) and amount < 0 order by occurred_at, id loop
    v_left := -v_refund.amount;
    for v_bought in
      select * from public.heraldo_events
      where id = any (v_own) and amount > refunded and occurred_at <= v_refund.occurred_at + interval '1 day'
        and (v_refund.campaign_id is null or campaign_id = v_refund.campaign_id)
      order by amount - refunded = v_left desc, amount - refunded >= v_left desc, occurred_at <= v_refund.occurred_at desc, occurred_at desc, id
    loop
      exit when v_left = 0;
      update public.heraldo_events set refunded = refunded + least(v_left, v_bought.amount - v_bought.refunded) where id = v_bought.id;
      v_left := v_left - least(v_left, v_bought.amount - v_bought.refunded);
    end loop;
  end loop;
end $$;

-- Writes down what a program reports of somebody, once for each id that it gives, and lets automations hear of it.
create or replace function public.heraldo_report_event(p_workspace_id uuid, p_event jsonb) returns uuid
language plpgsql security definer set search_path = '' as $$
declare
  v_event public.heraldo_events := jsonb_populate_record(null::public.heraldo_events, p_event);
  v_is_named constant boolean := v_event.campaign_id is not null;
  v_new public.heraldo_events;
begin
  if v_is_named and not exists (select from public.heraldo_campaigns where id = v_event.campaign_id and workspace_id = p_workspace_id) then
    raise exception 'There is no such campaign.' using errcode = 'PT422';
  end if;
  v_event.workspace_id := p_workspace_id;
  v_event.email := lower(trim(v_event.email));
  v_event.occurred_at := least(coalesce(v_event.occurred_at, now()), now());
  v_event.subscriber_id := (select id from public.heraldo_subscribers where workspace_id = p_workspace_id and lower(email) = v_event.email limit 1);
  if not v_is_named and coalesce(v_event.amount, 0) >= 0 then
    select campaign_id into v_event.campaign_id from public.heraldo_link_clicks
    where subscriber_id = v_event.subscriber_id and clicked_at between v_event.occurred_at - interval '30 days' and v_event.occurred_at
    order by clicked_at desc limit 1;
  end if;

  insert into public.heraldo_custom_events (workspace_id, key, name)
  values (p_workspace_id, v_event.key, initcap(translate(v_event.key, '._', '  '))) on conflict (workspace_id, key) do nothing;
  insert into public.heraldo_events (workspace_id, key, email, subscriber_id, amount, currency, campaign_id, properties, external_id, occurred_at)
  values (p_workspace_id, v_event.key, v_event.email, v_event.subscriber_id, v_event.amount, v_event.currency, v_event.campaign_id,
    coalesce(v_event.properties, '{}'), v_event.external_id, v_event.occurred_at)
  on conflict (workspace_id, external_id) do nothing returning * into v_new;
  if v_new.id is null then
    return (select id from public.heraldo_events where workspace_id = p_workspace_id and external_id = v_event.external_id);
  end if;
  perform app.heraldo_credit(v_new, v_is_named) where v_new.amount > 0;
  perform app.heraldo_settle_refunds(v_new) where v_new.amount is not null;

  if v_new.subscriber_id is not null then
    -- Whoever reached a goal hears no more of what leads there.
    perform app.heraldo_leave_for(p_workspace_id, array[v_new.subscriber_id], 'goal', v_event.key);
    perform app.heraldo_start(p_workspace_id, 'event', v_event.key, array[v_new.subscriber_id]);
  end if;
  return v_new.id;
end $$;
select app.offer('public.heraldo_report_event(uuid,jsonb)', 'service_role');
