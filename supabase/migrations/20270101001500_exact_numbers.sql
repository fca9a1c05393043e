-- Pages count exactly up to here. Of a larger holding, shares would get lost on the way, and "NaN" is
-- no amount at all.
do $$
declare v record;
begin
  for v in
    select c.oid::regclass as name, a.attname as number from pg_class c join pg_attribute a on a.attrelid = c.oid
    where c.relnamespace = 'public'::regnamespace and c.relname like 'sharewick\_%' and c.relkind = 'r'
      and a.atttypid in ('bigint'::regtype, 'numeric'::regtype)
  loop
    execute format('alter table %s add check (abs(%I) <= 9007199254740991)', v.name, v.number);
  end loop;
end $$;
