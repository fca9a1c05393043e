-- What campaigns earned, by currency: the amounts that programs reported, refunds taken off. Those of no campaign
-- stand under null.
create or replace function public.heraldo_revenue(p_workspace_id uuid, p_from timestamptz default null, p_to timestamptz default null)
returns table (campaign_id uuid, currency text, amount numeric, purchases int) language sql stable set search_path = '' as $$
  select campaign_id, currency, sum(amount), (count(*) filter (where amount > 0))::int
  from public.heraldo_events
  where workspace_id = p_workspace_id and amount is not null
    and (p_from is null or occurred_at >= p_from) and (p_to is null or occurred_at < p_to)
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

-- Writes down what a program reports of somebody, once for each id that it gives, and lets automations hear of it.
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
