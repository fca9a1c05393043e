-- Who gets a ticket by the workspace's rules, or nobody. A condition that the ticket says nothing about holds. Open
-- tickets are counted here unless somebody says how many each person has.
create or replace function app.assistra_route(
  p_workspace_id uuid, p_channel text, p_priority text, p_tags text[], p_open jsonb default null
) returns uuid language plpgsql security definer set search_path = '' as $$
declare
  v public.assistra_routing_rules;
  v_present constant uuid[] := app.assistra_agents(p_workspace_id);
  v_agent uuid;
begin
  for v in
    select r.* from public.assistra_routing_rules r,
      lateral (select app.list(conditions -> 'channel') as channels, app.list(conditions -> 'priority') as priorities, app.list(conditions -> 'tags') as tags) c
    where workspace_id = p_workspace_id and is_active and agent_ids && v_present
      and (p_channel is null or channels = '[]' or channels ? p_channel)
      and (p_priority is null or priorities = '[]' or priorities ? p_priority)
      and (p_tags is null or tags = '[]' or tags ?| p_tags)
    order by position, created_at, id
  loop
    if v.strategy = 'least_busy' then
      select a.id into v_agent
      from unnest(v.agent_ids) with ordinality a (id, n), lateral (
        select case when p_open is not null then coalesce((p_open ->> a.id::text)::int, 0)
          else (select count(*) from public.assistra_tickets
            where assignee_id = a.id and workspace_id = p_workspace_id and status not in ('resolved', 'closed')) end as load) l
      where a.id = any (v_present) and (coalesce(v.max_open_tickets, 0) = 0 or load < v.max_open_tickets)
      order by load, n limit 1;
    else
      -- In one statement, so that two tickets at the same moment go to two people.
      update public.assistra_routing_rules r set last_assigned_index = (
        select (r.last_assigned_index::bigint + step) % cardinality(r.agent_ids) from generate_series(1, cardinality(r.agent_ids)) step
        where r.agent_ids[(r.last_assigned_index::bigint + step) % cardinality(r.agent_ids) + 1] = any (v_present)
        order by step limit 1)
      where id = v.id returning agent_ids[last_assigned_index + 1] into v_agent;
    end if;
    if v_agent is not null then return v_agent; end if;
  end loop;
  return null;
end $$;

create or replace function public.assistra_route_ticket(p_workspace_id uuid, p_ticket jsonb, p_open_counts jsonb default '{}') returns uuid
language plpgsql security definer set search_path = '' as $$
begin
  perform app.assistra_require(p_workspace_id, 'editor');
  return app.assistra_route(p_workspace_id, p_ticket ->> 'channel', p_ticket ->> 'priority',
    case when jsonb_typeof(p_ticket -> 'tags') = 'array' then array(select jsonb_array_elements_text(p_ticket -> 'tags')) end, p_open_counts);
end $$;
select app.offer('public.assistra_route_ticket(uuid,jsonb,jsonb)', 'authenticated');
