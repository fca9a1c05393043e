-- New projects give new tables and functions no rights by themselves. Ours begin with them, and each table that
-- follows says by its row rules, and by what it takes away, who may do what.
alter default privileges in schema public grant all on tables to anon, authenticated, service_role;
alter default privileges in schema public grant all on sequences to anon, authenticated, service_role;
alter default privileges in schema public grant execute on functions to anon, authenticated, service_role;
